import { Capacitor } from '@capacitor/core';
import { Platform } from '@ionic/angular/platform';

/**
 * For the kit, which by itself takes each computer with a touch screen for a phone: nobody could type a date there. On a
 * phone, a pen or a mouse changes nothing.
 */
export const PLATFORM_TESTS = {
  mobile: isMobile,
  mobileweb: (window: Window) => isMobile(window) && !Capacitor.isNativePlatform(),
  desktop: (window: Window) => !isMobile(window),
};

/** A phone, a tablet or something between them. The kit also takes small windows on a computer for tablets. */
export function hasTouchInterface(platform: Platform): boolean {
  const sizedForTouch = platform.is('tablet') || platform.is('phablet');
  return platform.is('mobile') || (sizedForTouch && !platform.is('desktop'));
}

function isMobile(window: Window): boolean {
  const { userAgent } = window.navigator;
  return /android/i.test(userAgent) || window.matchMedia('(pointer: coarse)').matches;
}
