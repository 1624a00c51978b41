import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { MatPaginator } from '@angular/material/paginator';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { MatPaginatorI18n, PaginatorLabels } from './paginator-i18n';

@Component({
  template: '<mat-paginator [length]="total()" />',
  imports: [MatPaginator, PaginatorLabels],
})
class ListComponent {
  readonly total = signal(0);
}

describe('MatPaginatorI18n', () => {
  it.each([
    { page: 0, size: 20, total: 45, label: '1 - 20 of 45' },
    { page: 2, size: 20, total: 45, label: '41 - 45 of 45' },
    { page: 0, size: 20, total: 0, label: '0 of 0' },
  ])('names the rows of page $page of $total', ({ page, size, total, label }) => {
    TestBed.configureTestingModule({ providers: [MatPaginatorI18n] });
    expect(TestBed.inject(MatPaginatorI18n).getRangeLabel(page, size, total)).toBe(label);
  });

  it('is shown as soon as there are rows', () => {
    const fixture = TestBed.createComponent(ListComponent);
    const isShown = (total: number) => {
      fixture.componentInstance.total.set(total);
      fixture.detectChanges();
      return fixture.nativeElement.querySelector('mat-paginator').style.visibility !== 'hidden';
    };
    expect([0, 3].map(isShown)).toEqual([false, true]);
  });

  it('follows the language', () => {
    TestBed.configureTestingModule({ providers: [MatPaginatorI18n, provideTranslateService()] });
    const labels = TestBed.inject(MatPaginatorI18n);
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('fr', { COMMON: { PAGINATOR: { NEXT_PAGE: 'Page suivante' } } });
    translate.use('fr');
    expect(labels.nextPageLabel).toBe('Page suivante');
  });
});
