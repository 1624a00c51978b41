export interface ImageOptions {
  /** "dataUrl" unless given; any other value leaves the address as it is. */
  responseType?: string;
  /** A filled square of 200 × 200 pixels. */
  thumbnail?: boolean;
  maxWidth?: number;
  maxHeight?: number;
}

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Draws images at a smaller size. */
export class ImageResizer {
  static readAndResizeFromUrl(_url: string, _options?: ImageOptions): Promise<string> {
    return soon();
  }
  static readAndResizeFromBlob(_blob: Blob, _options?: ImageOptions): Promise<string> {
    return soon();
  }
  static readFromBlob(_blob: Blob): Promise<string> {
    return soon();
  }
}
