import {
  DestroyRef,
  Directive,
  ElementRef,
  EventEmitter,
  inject,
  OnInit,
  Output,
} from '@angular/core';

/** How long a finger rests before it counts as a press, in milliseconds. */
export const PRESS_GESTURE_TIME = 400;

export const AppGestureConfig = {
  press: { time: PRESS_GESTURE_TIME, moveTolerance: 10 },
  /** Pixels, and pixels per millisecond. */
  swipe: { distance: 30, velocity: 0.4 },
  /** Longest pause between the taps of a series, in milliseconds. */
  tap: { interval: 300 },
};

export interface GestureEvent {
  type: 'tap' | 'press' | 'swipeleft' | 'swiperight';
  /** "touch", "mouse" or "pen"; empty for a key or an assistive device. */
  pointerType: string;
  /** 1 for a single tap, 2 for the second one of a double tap… */
  tapCount?: number;
  /** Where a swipe began: pixels from the left edge of the window. */
  startX?: number;
  /** The event of the browser that completed the gesture. */
  srcEvent: Event;
}

/** Emits taps, presses and sideways swipes. */
@Directive({ selector: '[tap], [press], [swipeleft], [swiperight]' })
export class GesturesDirective implements OnInit {
  @Output() readonly tap = new EventEmitter<GestureEvent>();
  @Output() readonly press = new EventEmitter<GestureEvent>();
  @Output() readonly swipeleft = new EventEmitter<GestureEvent>();
  @Output() readonly swiperight = new EventEmitter<GestureEvent>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);
  /** Where and when the finger came down; nothing once the gesture is over. */
  private start?: PointerEvent;
  private pressTimer?: ReturnType<typeof setTimeout>;
  private pressed = false;
  private lastTap = { time: -Infinity, count: 0 };

  ngOnInit(): void {
    const swipes = this.swipeleft.observed || this.swiperight.observed;
    this.element.classList.add(swipes ? 'swipe-area' : 'tap-area');

    // Listeners of our own: those of a template would redraw the page at each move of the pointer.
    const stop = new AbortController();
    const listen = (
      type: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel' | 'click',
      handler: (event: PointerEvent) => void,
    ) => this.element.addEventListener(type, handler as EventListener, { signal: stop.signal });
    listen('pointerdown', (event) => this.begin(event));
    listen('pointermove', (event) => this.move(event));
    listen('pointerup', (event) => this.end(event));
    listen('pointercancel', () => this.cancel());
    listen('click', (event) => this.click(event));
    this.destroyRef.onDestroy(() => {
      stop.abort();
      this.cancel();
    });
  }

  private begin(event: PointerEvent): void {
    this.cancel();
    this.pressed = false;
    if (!event.isPrimary) return; // a second finger: no gesture of ours
    this.start = event;
    if (!this.press.observed) return;
    this.pressTimer = setTimeout(() => {
      this.pressed = true;
      this.press.emit(gesture('press', event));
    }, PRESS_GESTURE_TIME);
  }

  private move(event: PointerEvent): void {
    if (!this.start || !this.pressTimer) return;
    const { x, y } = distance(this.start, event);
    if (Math.hypot(x, y) > AppGestureConfig.press.moveTolerance) clearTimeout(this.pressTimer);
  }

  private end(event: PointerEvent): void {
    const start = this.start;
    this.cancel();
    if (!start || this.pressed) return;
    const { x, y } = distance(start, event);
    const length = Math.abs(x);
    const { swipe } = AppGestureConfig;
    if (length < swipe.distance || length <= Math.abs(y)) return;
    if (length / (event.timeStamp - start.timeStamp) < swipe.velocity) return;
    const startX = start.clientX;
    if (x < 0) this.swipeleft.emit({ ...gesture('swipeleft', event), startX });
    else this.swiperight.emit({ ...gesture('swiperight', event), startX });
  }

  private cancel(): void {
    clearTimeout(this.pressTimer);
    this.pressTimer = undefined;
    this.start = undefined;
  }

  /** A tap ends in a click, as does a key or a screen reader. */
  private click(event: PointerEvent): void {
    if (this.pressed) return;
    const { time, count } = this.lastTap;
    const inSeries = event.timeStamp - time <= AppGestureConfig.tap.interval;
    this.lastTap = { time: event.timeStamp, count: inSeries ? count + 1 : 1 };
    this.tap.emit({ ...gesture('tap', event), tapCount: this.lastTap.count });
  }
}

function gesture(type: GestureEvent['type'], srcEvent: PointerEvent): GestureEvent {
  return { type, pointerType: srcEvent.pointerType ?? '', srcEvent };
}

function distance(from: PointerEvent, to: PointerEvent): { x: number; y: number } {
  return { x: to.clientX - from.clientX, y: to.clientY - from.clientY };
}
