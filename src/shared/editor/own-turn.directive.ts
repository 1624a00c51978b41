import {
  booleanAttribute,
  ChangeDetectorRef,
  Directive,
  DoCheck,
  inject,
  input,
  OnInit,
} from '@angular/core';
import { MatTab } from '@angular/material/tabs';

/**
 * Lets an editor draw this component after the page around it: a phone stands still for all that is drawn at once. On a
 * hidden tab it waits until the open one is there.
 */
@Directive({ selector: '[appOwnTurn]' })
export class OwnTurn implements OnInit, DoCheck {
  /** False: it is drawn with the page, as if nothing were said. */
  readonly appOwnTurn = input(true, { transform: booleanAttribute });

  private readonly tab = inject(MatTab);
  private readonly view = inject(ChangeDetectorRef);
  private isDrawn = false;

  ngOnInit(): void {
    if (this.appOwnTurn()) this.view.detach();
    else this.isDrawn = true;
  }

  /** Somebody may open the tab before its turn. */
  ngDoCheck(): void {
    this.drawIfOpen();
  }

  drawIfOpen(): void {
    if (this.tab.isActive) this.draw();
  }

  draw(): void {
    if (this.isDrawn) return;
    this.isDrawn = true;
    this.view.reattach();
    this.view.detectChanges();
  }
}
