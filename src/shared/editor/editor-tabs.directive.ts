import { ChangeDetectorRef, Directive, DoCheck, inject, input } from '@angular/core';
import { MatTabChangeEvent, MatTabGroup } from '@angular/material/tabs';

interface TabbedPage {
  selectedTabIndex: number;
  readonly tabGroupAnimationDuration: string;
  onTabChange(event: MatTabChangeEvent): unknown;
}

/** The tabs of an editor: shows the one that the page has selected, and tells it of another. */
@Directive({ selector: 'mat-tab-group[editor]' })
export class EditorTabs implements DoCheck {
  readonly editor = input.required<TabbedPage>();

  private readonly group = inject(MatTabGroup);
  private selected?: number;

  constructor() {
    const page = inject(ChangeDetectorRef);
    this.group.dynamicHeight = true;
    this.group.selectedIndexChange.subscribe((index) => {
      this.selected = this.editor().selectedTabIndex = index;
      page.markForCheck();
    });
    this.group.selectedTabChange.subscribe((event) => {
      this.editor().onTabChange(event);
      page.markForCheck();
    });
  }

  ngDoCheck(): void {
    const { selectedTabIndex, tabGroupAnimationDuration } = this.editor();
    this.group.animationDuration = tabGroupAnimationDuration;
    // Only another one: the user may just have clicked on a tab that the page hasn't heard of.
    if (selectedTabIndex === this.selected) return;
    this.selected = selectedTabIndex;
    this.group.selectedIndex = selectedTabIndex;
  }
}
