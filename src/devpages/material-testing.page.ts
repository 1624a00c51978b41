/*
 * Lists test pages in two groups and navigates to the one that is clicked. The first group is
 * fixed here, while the second comes from an injection token, so another area can add pages
 * without a change to this component. A group that has no pages is left out together with its
 * heading.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { SharedModule } from '@shared/shared.module';
import { TestingPage, testingPages } from './testing-pages';

const SHARED_PAGES: TestingPage[] = [
  { label: 'Date/Time field', page: './datetime' },
  { label: 'Autocomplete field', page: './autocomplete' },
  { label: 'Lat/Long field', page: './latlong' },
  { label: 'Swipe component', page: './swipe' },
  { label: 'Chips component', page: './chips' },
  { label: 'Measured values', page: './pmfm' },
];

/** Leads to the test pages. */
@Component({
  selector: 'app-material-testing',
  imports: [SharedModule],
  host: { class: 'ion-page' },
  template: `
    <app-toolbar title="Material components" defaultBackHref="/" />
    <ion-content>
      <ion-list>
        @for (group of groups; track group.title) {
          @if (group.pages?.length) {
            <ion-item-divider color="light">
              <ion-label>{{ group.title }}</ion-label>
            </ion-item-divider>
            @for (entry of group.pages; track entry.page) {
              <ion-item button (click)="openPage(entry.page)">
                <ion-label>{{ entry.label }}</ion-label>
              </ion-item>
            }
          }
        }
      </ion-list>
    </ion-content>
  `,
})
export class MaterialTestingPage {
  /**
   * Null if nothing provides the token. Has to be declared before the groups, which read it while
   * the instance is being built.
   */
  readonly pages = inject(testingPages, { optional: true });

  protected readonly groups = [
    { title: 'Shared Material components', pages: SHARED_PAGES },
    { title: 'Other components', pages: this.pages },
  ];
  private readonly router = inject(Router);
  private readonly route = inject(ActivatedRoute);

  /**
   * './swipe' is resolved against the route of this page, whereas a path with a leading slash
   * starts at the root despite relativeTo.
   */
  openPage(page: string): Promise<boolean> {
    return this.router.navigate([page], { relativeTo: this.route });
  }
}
