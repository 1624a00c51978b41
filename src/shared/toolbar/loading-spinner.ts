import { Component, input } from '@angular/core';
import { IonSpinner, SpinnerTypes } from '@ionic/angular';

/** Shows a spinner in place of its content while something loads. */
@Component({
  selector: 'app-loading-spinner',
  imports: [IonSpinner],
  template: `
    @if (loading()) {
      <ion-spinner [color]="color()" [name]="name()" />
    } @else {
      <ng-content />
    }
  `,
})
export class LoadingSpinner {
  readonly loading = input(false);
  readonly color = input('secondary');
  readonly name = input<SpinnerTypes>();
}
