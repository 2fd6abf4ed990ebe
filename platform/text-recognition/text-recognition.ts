/** Reads the text in pictures. Languages are named as the interface names them: "ko", "zh-Hans". */
export interface TextRecognition {
  /** The lines in reading order. The first language counts most; those that can't be read are left out. */
  recognizeText(image: Uint8Array, languages: readonly string[]): Promise<string[]>;
  isLanguageSupported(language: string): Promise<boolean>;
}
