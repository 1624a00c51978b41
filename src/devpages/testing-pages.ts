import { InjectionToken } from '@angular/core';

export interface TestingPage {
  label: string;
  /** Path of the router; relative to the index page, or absolute. */
  page: string;
}

/** Test pages of other areas, for the index page. */
export const testingPages = new InjectionToken<TestingPage[]>('testingPages');
