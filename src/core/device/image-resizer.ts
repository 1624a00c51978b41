import { isNilOrBlank } from '@core/functions';

export interface ImageOptions {
  /** "dataUrl" unless given; any other value leaves the address as it is. */
  responseType?: string;
  /** A filled square of 200 × 200 pixels. */
  thumbnail?: boolean;
  maxWidth?: number;
  maxHeight?: number;
}

interface Size {
  width: number;
  height: number;
}

/** Where an image is drawn on its canvas; what lies outside is cropped. */
export interface ImageLayout {
  canvas: Size;
  x: number;
  y: number;
  width: number;
  height: number;
}

const THUMBNAIL_SIZE = 200;

/** Draws images at a smaller size. */
export class ImageResizer {
  static async readAndResizeFromUrl(url: string, options?: ImageOptions): Promise<string> {
    if (isNilOrBlank(url)) throw new Error('Illegal argument: missing path');
    try {
      return draw(await load(url), options);
    } catch (error) {
      throw new Error(`Failed to load and resize image {${url}}`, { cause: error });
    }
  }

  static async readAndResizeFromBlob(blob: Blob, options?: ImageOptions): Promise<string> {
    return draw(await load(await ImageResizer.readFromBlob(blob)), options);
  }

  /** The unchanged content. */
  static async readFromBlob(blob: Blob): Promise<string> {
    if (!blob) throw new Error('Illegal argument: missing file');
    return new Promise((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(reader.result as string);
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(blob);
    });
  }

  /** A thumbnail fills its square. Other images are reduced by their longer side alone, and never enlarged. */
  static layOut({ width, height }: Size, options: ImageOptions = {}): ImageLayout {
    if (options.thumbnail) return fill({ width, height });
    const { maxWidth = 640, maxHeight = 480 } = options;
    const ratio = width > height ? maxWidth / width : maxHeight / height;
    const size = ratio < 1 ? { width: width * ratio, height: height * ratio } : { width, height };
    return { canvas: size, x: 0, y: 0, ...size };
  }
}

function fill({ width, height }: Size): ImageLayout {
  const side = THUMBNAIL_SIZE;
  const ratio = side / Math.min(width, height);
  const x = Math.trunc((side - width * ratio) / 2 + 0.5);
  const y = Math.trunc((side - height * ratio) / 2 + 0.5);
  const canvas = { width: side, height: side };
  return { canvas, x, y, width: side - 2 * x, height: side - 2 * y };
}

async function load(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  // Without it, the canvas could not be read.
  image.crossOrigin = 'anonymous';
  image.src = url;
  await image.decode();
  return image;
}

function draw(image: HTMLImageElement, options?: ImageOptions): string {
  const size = { width: image.naturalWidth, height: image.naturalHeight };
  if (!size.width || !size.height) throw new Error('The image has no size');
  const { canvas, x, y, width, height } = ImageResizer.layOut(size, options);
  const element = document.createElement('canvas');
  element.width = canvas.width;
  element.height = canvas.height;
  element.getContext('2d')?.drawImage(image, x, y, width, height);
  return element.toDataURL();
}
