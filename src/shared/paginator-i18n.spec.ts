import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { MatPaginatorI18n } from './paginator-i18n';

describe('MatPaginatorI18n', () => {
  it.each([
    { page: 0, size: 20, total: 45, label: '1 - 20 of 45' },
    { page: 2, size: 20, total: 45, label: '41 - 45 of 45' },
    { page: 0, size: 20, total: 0, label: '0 of 0' },
  ])('names the rows of page $page of $total', ({ page, size, total, label }) => {
    TestBed.configureTestingModule({ providers: [MatPaginatorI18n] });
    expect(TestBed.inject(MatPaginatorI18n).getRangeLabel(page, size, total)).toBe(label);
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
