import {
  AfterContentInit,
  Directive,
  DOCUMENT,
  ElementRef,
  inject,
  Input,
  OnChanges,
  OnDestroy,
  SimpleChanges,
} from '@angular/core';
import { DeviceKeyboard } from '@core/device/device-keyboard';
import { PlatformService } from '@core/platform/platform.service';

const DEFAULT_DELAY = 100;

/** Puts the focus into a field soon after it is shown, without making a phone's keyboard pop up. */
@Directive({ selector: '[autofocus], input[appAutofocus]' })
export class AutofocusDirective implements AfterContentInit, OnChanges, OnDestroy {
  /** When to focus; the attribute alone means once, at start. */
  @Input() appAutofocus: boolean | '' | null | undefined = '';
  /** In milliseconds. */
  @Input() autofocusDelay: number | string = DEFAULT_DELAY;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly document = inject(DOCUMENT);
  private readonly platform = inject(PlatformService);
  private readonly keyboard = inject(DeviceKeyboard);
  private timer?: ReturnType<typeof setTimeout>;
  private appearance?: ResizeObserver;

  ngAfterContentInit(): void {
    if (this.appAutofocus === '') this.startFocus();
  }

  ngOnChanges({ appAutofocus }: SimpleChanges): void {
    if (!appAutofocus) return;
    if (this.appAutofocus) this.startFocus();
    else if (this.appAutofocus !== '') this.stopFocus();
  }

  ngOnDestroy(): void {
    this.stopFocus();
  }

  private startFocus(): void {
    const touchUi = this.platform.started && this.platform.touchUi;
    if (this.timer || (touchUi && !this.keyboard.isVisible)) return;
    const delay = parseFloat(String(this.autofocusDelay));
    const { activeElement } = this.document;
    this.timer = setTimeout(
      () => {
        if (this.isVisible) return this.focus(activeElement);
        // On a slow device, the dialog around it may still be hidden.
        this.appearance = new ResizeObserver(() => {
          if (this.isVisible) this.focus(activeElement);
        });
        this.appearance.observe(this.element);
      },
      Number.isNaN(delay) ? DEFAULT_DELAY : delay,
    );
  }

  private stopFocus(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.appearance?.disconnect();
  }

  private focus(formerlyActive: Element | null): void {
    this.stopFocus();
    // A quick user already types in another field.
    const { activeElement } = this.document;
    if (activeElement === formerlyActive || !activeElement?.matches('input, textarea')) {
      this.element.focus();
    }
  }

  private get isVisible(): boolean {
    // Older web views can't tell.
    return this.element.checkVisibility?.() ?? true;
  }
}
