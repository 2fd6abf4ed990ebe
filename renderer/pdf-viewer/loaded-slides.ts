/** The PDF on screen. */
export interface LoadedSlides {
  componentId: string;
  title: string;
}

/** Goes to the page whenever the nonce is another one, also twice to the same page. */
export interface PageRequest {
  page: number;
  nonce: number;
}
