/** What may be put into a note at once, by the kind of file. */

export type FileKind = 'image' | 'video' | 'audio' | 'pdf' | 'text' | 'blob';
/** Types of the nodes that files become. */
export type MediaType = 'img' | 'video' | 'audio' | 'file';

/**
 * The size is kept as text because an UploadError hands it on as it is; sizeInBytes turns it into
 * a number for comparing.
 */
interface Limit {
  mediaType: MediaType;
  maxFileCount: number;
  maxFileSize: `${number}${'KB' | 'MB'}`;
}

const MIN_FILE_COUNT = 1;
/**
 * Counts all files together, whatever their kinds, on top of the limit of each kind.
 */
const MAX_FILE_COUNT = 5;

/**
 * The order of the keys matters: fileKind takes the first kind that fits, and the pattern of blob
 * fits every name, so blob has to stay last.
 */
const LIMITS: Readonly<Record<FileKind, Limit>> = {
  image: { mediaType: 'img', maxFileCount: 3, maxFileSize: '4MB' },
  video: { mediaType: 'video', maxFileCount: 1, maxFileSize: '16MB' },
  audio: { mediaType: 'audio', maxFileCount: 1, maxFileSize: '8MB' },
  pdf: { mediaType: 'file', maxFileCount: 1, maxFileSize: '4MB' },
  text: { mediaType: 'file', maxFileCount: 1, maxFileSize: '64KB' },
  blob: { mediaType: 'file', maxFileCount: 1, maxFileSize: '8MB' },
};

export const UPLOAD_ERRORS = {
  invalidFileType: 400,
  tooManyFiles: 402,
  invalidFileSize: 403,
  tooFewFiles: 405,
  fileTooLarge: 413,
} as const;

/**
 * The fileType is null when the number of files as a whole is at fault and no single kind is.
 */
export interface UploadError {
  code: (typeof UPLOAD_ERRORS)[keyof typeof UPLOAD_ERRORS];
  data: {
    files: File[];
    fileType?: FileKind | null;
    maxFileCount?: number;
    minFileCount?: number;
    maxFileSize?: string;
  };
}

/** For files that come without a type, as some systems give them. */
const KINDS_BY_EXTENSION: Readonly<Record<FileKind, RegExp>> = {
  image: /\.(?:png|jpe?g|gif|webp|avif|bmp|heic|svg|tiff?)$/i,
  video: /\.(?:mp4|m4v|mov|webm|mkv|avi)$/i,
  audio: /\.(?:mp3|m4a|wav|ogg|opus|flac|aac)$/i,
  pdf: /\.pdf$/i,
  text: /\.(?:txt|md|csv|tsv|html?|css|log)$/i,
  blob: /$/,
};

/**
 * The type decides, and the name only where the type is empty: 'video/mp4' gives video,
 * 'application/zip' gives blob, and 'b.txt' without a type gives text. PDF has its own line
 * because its type doesn't begin with 'pdf/'.
 */
function fileKind({ type, name }: File): FileKind {
  const kinds = Object.keys(LIMITS) as FileKind[];
  if (type === '') return kinds.find((kind) => KINDS_BY_EXTENSION[kind].test(name)) ?? 'blob';
  if (type.toLowerCase() === 'application/pdf') return 'pdf';
  return kinds.find((kind) => type.toLowerCase().startsWith(`${kind}/`)) ?? 'blob';
}

export function mediaTypeOf(file: File): MediaType {
  return LIMITS[fileKind(file)].mediaType;
}

/**
 * parseInt stops at the unit: '4MB' gives 4 * 1024 ** 2 = 4194304, '64KB' gives 65536.
 */
function sizeInBytes(size: Limit['maxFileSize']): number {
  return Number.parseInt(size, 10) * 1024 ** (size.endsWith('MB') ? 2 : 1);
}

/** Why these files can't be put in together; nothing when they can. */
export function findUploadError(files: readonly File[]): UploadError | undefined {
  const { tooFewFiles, tooManyFiles, fileTooLarge } = UPLOAD_ERRORS;
  if (files.length < MIN_FILE_COUNT)
    return { code: tooFewFiles, data: { files: [], fileType: null, minFileCount: MIN_FILE_COUNT } };
  // The kinds come before the total, so four images are told of their limit of 3. The total
  // matters only when each kind keeps its own: 3 images, a PDF, a text and a blob make 6, which is
  // more than 5.
  for (const [fileType, group] of Map.groupBy(files, fileKind)) {
    const { maxFileCount, maxFileSize } = LIMITS[fileType];
    if (group.length > maxFileCount)
      return { code: tooManyFiles, data: { files: group, fileType, maxFileCount } };
    // A file of exactly the limit still passes, and the error names only the files above it.
    const large = group.filter(({ size }) => size > sizeInBytes(maxFileSize));
    if (large.length > 0) return { code: fileTooLarge, data: { files: large, fileType, maxFileSize } };
  }
  if (files.length > MAX_FILE_COUNT)
    return {
      code: tooManyFiles,
      data: { files: [...files], fileType: null, maxFileCount: MAX_FILE_COUNT },
    };
  return undefined;
}
