/*
 * Tests the page toolbar mostly through its class, without rendering: taps, the way back, and
 * whether the back button shows. Fake timers stand in for the waits of tap series and of the
 * progress bar. `BrowserHistory` is replaced by one object shared by all tests, which each test
 * sets up for itself.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { ProgressBarService } from '@core/messages/progress-bar.service';
import { BrowserHistory } from '@shared/routing/browser-history';
import { ToolbarComponent } from './toolbar.component';

describe('ToolbarComponent', () => {
  const history = {
    canGoBack: false,
    hasPreviousPage: false,
    goBack: vi.fn(),
    goBackTo: vi.fn(),
  };
  let toolbar: ToolbarComponent;

  beforeEach(async () => {
    vi.useFakeTimers();
    vi.clearAllMocks();
    // Tests write to the shared object, and clearing the mocks doesn't touch its plain fields.
    Object.assign(history, { canGoBack: false, hasPreviousPage: false });
    TestBed.configureTestingModule({
      imports: [ToolbarComponent],
      providers: [provideTranslateService(), { provide: BrowserHistory, useValue: history }],
    });
    // Parts of the template are fetched later.
    await TestBed.compileComponents();
    // No change detection runs here, so `ngOnInit` waits until a test calls it.
    toolbar = TestBed.createComponent(ToolbarComponent).componentInstance;
  });
  afterEach(() => void vi.useRealTimers());

  const tap = (tapCount = 1) => ({
    type: 'tap' as const,
    pointerType: 'touch',
    tapCount,
    srcEvent: new Event('click'),
  });

  it('tells a double tap on save from a single one, and closes only once', () => {
    const calls: string[] = [];
    toolbar.onValidate.subscribe(() => calls.push('save'));
    toolbar.onClose.subscribe(() => calls.push('close'));

    // Nobody listens to `onValidateAndClose` yet, so the save goes out at once. Its tap series
    // still runs, and the close tap right after it is dropped.
    toolbar.tapValidate(tap());
    toolbar.tapClose(tap());
    vi.advanceTimersByTime(1000);
    expect(calls).toEqual(['save']);

    // From here on a tap on save must wait for the end of its series before it is known to be
    // single.
    toolbar.onValidateAndClose.subscribe(() => calls.push('save and close'));
    toolbar.tapValidate(tap());
    toolbar.tapClose(tap());
    vi.advanceTimersByTime(1000);
    expect(calls).toEqual(['save', 'save']);

    toolbar.tapValidate(tap(1));
    // The second tap replaces the count and restarts the timer, so the series ends once, with 2.
    toolbar.tapValidate(tap(2));
    vi.advanceTimersByTime(1000);
    expect(calls).toEqual(['save', 'save', 'save and close']);

    [1, 2, 3].forEach((count) => toolbar.tapClose(tap(count)));
    vi.advanceTimersByTime(1000);
    // Skips the three saves from above: each close tap restarted the timer, so three taps leave
    // one `close`.
    expect(calls.slice(3)).toEqual(['close']);
  });

  // The order of the ways back: `backHref` wins over a previous page, and a previous page wins
  // over `defaultBackHref`.
  it.each([
    { backHref: '/trips', hasPreviousPage: true, opens: '/trips' },
    { defaultBackHref: '/trips', hasPreviousPage: true, opens: 'previous page' },
    { defaultBackHref: '/trips', hasPreviousPage: false, opens: '/trips' },
  ])('goes back to $opens', async ({ opens, hasPreviousPage, ...hrefs }) => {
    history.hasPreviousPage = hasPreviousPage;
    Object.assign(toolbar, hrefs);
    await toolbar.goBack();
    if (opens === 'previous page') expect(history.goBack).toHaveBeenCalledOnce();
    else expect(history.goBackTo).toHaveBeenCalledExactlyOnceWith(opens);
  });

  it('leaves the way back to a page that takes it over', () => {
    toolbar.defaultBackHref = '/trips';
    toolbar.onBackClick.subscribe((event) => event.preventDefault());
    // Must be cancelable, or `preventDefault()` would have no effect and the toolbar would go
    // back.
    toolbar.doBackClick(new Event('click', { cancelable: true }));
    expect(history.goBackTo).not.toHaveBeenCalled();
  });

  // A `backHref` of null differs from one never set: its setter already derives false, and
  // `ngOnInit` then no longer asks the history. A `canGoBack` given by the page outranks whatever
  // was derived.
  it.each([
    { case: 'a page opened from another one', before: {}, canGoBack: true, shows: true },
    {
      case: 'a page without address to go back to',
      before: { backHref: null },
      canGoBack: true,
      shows: false,
    },
    {
      case: 'a first page with a parent',
      before: { defaultBackHref: '/' },
      canGoBack: false,
      shows: true,
    },
    {
      case: 'a page that says no',
      before: { canGoBack: false, defaultBackHref: '/' },
      canGoBack: true,
      shows: false,
    },
  ])('on $case, shows the back button: $shows', ({ before, canGoBack, shows }) => {
    history.canGoBack = canGoBack;
    Object.assign(toolbar, before);
    toolbar.ngOnInit();
    expect(toolbar.canGoBack).toBe(shows);
  });

  it('does not move for requests that end at once', async () => {
    const fixture = TestBed.createComponent(ToolbarComponent);
    const isMoving = () => {
      fixture.detectChanges();
      return !!fixture.nativeElement.querySelector('ion-progress-bar');
    };
    const progress = TestBed.inject(ProgressBarService);
    progress.increase();
    // The progress is debounced by 100 ms. A request that ends after 50 ms restarts that wait, so
    // only the final state gets through.
    vi.advanceTimersByTime(50);
    progress.decrease();
    vi.advanceTimersByTime(200);
    expect(isMoving()).toBe(false);

    progress.increase();
    // This time the request outlasts the debounce, so the bar must appear; `waitFor` repeats the
    // check until it does.
    vi.advanceTimersByTime(100);
    await vi.waitFor(() => expect(isMoving()).toBe(true));
  });
});
