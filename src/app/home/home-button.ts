/*
 * Token under which the home page gets its menu items.
 */
import { InjectionToken } from '@angular/core';
import { MenuItem } from '@app/menu/menu-items';

export const HOME_BUTTON = new InjectionToken<MenuItem[]>('homeButton');
