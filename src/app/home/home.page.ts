import { ChangeDetectionStrategy, Component } from '@angular/core';

/** The first screen: greets the visitor, and leads the user to where work goes on. */
@Component({
  selector: 'app-page-home',
  template: '',
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HomePage {}
