import { Injectable } from '@angular/core';
import { ImageOptions } from './image-resizer';

/** Turns images of a server into small data URLs that the device can keep. */
@Injectable({ providedIn: 'root' })
export class FileService {
  getImage(_url: string, _options?: ImageOptions): Promise<string> {
    throw new Error('Not written yet');
  }

  getImages(_urls: string[], _options?: ImageOptions): Promise<string[] | undefined> {
    throw new Error('Not written yet');
  }
}
