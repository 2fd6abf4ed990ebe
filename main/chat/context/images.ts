import { readFile } from 'node:fs/promises';
import { resolveEditorImagePath } from '#main/notes/media/editor-image-references.ts';
import type { ClaudeImage } from '#platform/claude/claude.ts';
import type { ChatImage, ChatUiMessage } from '#shared/chat/message.ts';
import { parseEditorMediaReference } from '#shared/notes/editor-media.ts';
import { MAX_IMAGES_FOR_MODEL } from '../constants.ts';

/** The images of questions, in the forms in which models take them. */

export const UNAVAILABLE_IMAGE_TEXT = '[An image stood here that is not available to you.]';

export interface ChatImageFile {
  path: string;
  mediaType: string;
}

export const imagesOf = ({ parts }: Pick<ChatUiMessage, 'parts'>): ChatImage[] =>
  parts.flatMap((part) => (part.type === 'data-image' ? [part.data] : []));

/** Null for one that isn't on this device, or that the account may not see. */
async function resolveImage({ url, mediaType }: ChatImage): Promise<ChatImageFile | null> {
  const id = parseEditorMediaReference(url);
  const path = id && (await resolveEditorImagePath(id).catch(() => null));
  return path ? { path, mediaType } : null;
}

/** Those that can be had; the latest, where there are too many. */
export async function resolveChatImageFiles(messages: readonly ChatUiMessage[]): Promise<ChatImageFile[]> {
  const images = messages.flatMap(imagesOf).slice(-MAX_IMAGES_FOR_MODEL);
  const files = await Promise.all(images.map(resolveImage));
  return files.filter((file) => file !== null);
}

/** In Base64; null for what can't be had. */
async function readImage(image: ChatImage): Promise<ClaudeImage | null> {
  const file = await resolveImage(image);
  const bytes = file && (await readFile(file.path).catch(() => null));
  return bytes && { data: bytes.toString('base64'), mimeType: file.mediaType };
}

export async function readChatImages(images: readonly ChatImage[]): Promise<ClaudeImage[]> {
  return (await Promise.all(images.map(readImage))).filter((image) => image !== null);
}

export async function readImageDataUrl(image: ChatImage): Promise<string | null> {
  const read = await readImage(image);
  return read && `data:${read.mimeType};base64,${read.data}`;
}
