import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { ImageOptions, ImageResizer } from './image-resizer';

/** Turns images of a server into small data URLs that the device can keep. */
@Injectable({ providedIn: 'root' })
export class FileService {
  private started = false;

  constructor() {
    void inject(Platform)
      .ready()
      .then(() => (this.started = true));
  }

  async getImage(url: string, options?: ImageOptions): Promise<string> {
    if (!url?.includes('/')) throw new Error(`Invalid URL: ${url}`);
    const { responseType = 'dataUrl' } = options ?? {};
    return responseType === 'dataUrl' ? ImageResizer.readAndResizeFromUrl(url, options) : url;
  }

  /** One after another; nothing for an empty list. */
  async getImages(urls: string[], options?: ImageOptions): Promise<string[] | undefined> {
    if (!this.started) throw new Error('Platform must be started first!');
    if (!urls?.length) return undefined;
    const images: string[] = [];
    for (const url of urls) images.push(await this.getImage(url, { ...options }));
    return images;
  }
}
