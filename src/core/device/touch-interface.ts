import { Platform } from '@ionic/angular/platform';

/** A phone, a tablet or something between them. The kit also takes small windows on a computer for tablets. */
export function hasTouchInterface(platform: Platform): boolean {
  const sizedForTouch = platform.is('tablet') || platform.is('phablet');
  return platform.is('mobile') || (sizedForTouch && !platform.is('desktop'));
}
