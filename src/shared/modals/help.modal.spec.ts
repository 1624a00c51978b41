/*
 * Renders the help modal with its own template and checks what the reader gets to see, from
 * Markdown handed in or from a document fetched over HTTP. open() sets up the module and the
 * inputs, then waits for the first rendering. Requests reach a testing backend, which answers only
 * when the test tells it to.
 */
import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AppHelpModal } from './help.modal';

describe('AppHelpModal', () => {
  async function open(inputs: Partial<AppHelpModal>) {
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        provideHttpClientTesting(),
        provideTranslateService(),
        { provide: ModalController, useValue: {} },
      ],
    });
    const fixture = TestBed.createComponent(AppHelpModal);
    // Set before the first detectChanges, so that the template starts with these values.
    Object.assign(fixture.componentInstance, inputs);
    fixture.detectChanges();
    await fixture.whenStable();
    // A function, so that each call looks at the page as it is by then.
    const content = () => fixture.nativeElement.querySelector('ion-content') as HTMLElement;
    return { fixture, modal: fixture.componentInstance, content };
  }

  it('shows a text with its emojis, and nothing that could run', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { modal, content } = await open({
      markdownContent:
        '**Sort** the :fish: :unknown: <img src="x" onerror="alert(1)"> [here](/doc)',
    });
    // The handler of the image is dropped but the image stays, an unknown emoji keeps its code,
    // and the link opens in a new tab. The text may appear after open() has returned, hence the
    // polling.
    await vi.waitFor(() =>
      expect(content().querySelector('p')?.innerHTML).toBe(
        '<strong>Sort</strong> the 🐟 :unknown: <img src="x"> <a target="_blank" rel="noopener" href="/doc">here</a>',
      ),
    );
    expect(modal.loading).toBe(false);
  });

  it.each([true, false])('ends when a document is missing, showing it: %s', async (showError) => {
    vi.spyOn(console, 'error').mockReturnValue();
    const { fixture, modal, content } = await open({ docUrl: '/doc/strategy', showError });
    TestBed.inject(HttpTestingController)
      .expectOne('/doc/strategy.md')
      .error(new ProgressEvent('error'));
    // Loading ends whether or not the error is to be shown.
    await vi.waitFor(() => expect(modal.loading).toBe(false));
    await fixture.whenStable();
    // No translations are loaded, so the key itself appears.
    expect(content().textContent.trim()).toBe(showError ? 'ERROR.LOAD_DATA_ERROR' : '');
  });
});
