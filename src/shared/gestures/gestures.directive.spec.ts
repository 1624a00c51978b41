/*
 * Feeds made-up touch events to a paragraph that carries the directive and checks which gestures
 * come out. A test calls open() for a fresh host, fires events with send and reads the one list
 * into which the four outputs push. Two clocks are at work: fake timers drive the press, while
 * swipes and tap series are reckoned from the time stamp of each event.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { GestureEvent, GesturesDirective } from './gestures.directive';

@Component({
  imports: [GesturesDirective],
  template: `<p
    (tap)="events.push($event)"
    (press)="events.push($event)"
    (swipeleft)="events.push($event)"
    (swiperight)="events.push($event)"
  ></p>`,
})
class GesturesHost {
  readonly events: GestureEvent[] = [];
}

describe('GesturesDirective', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  function open() {
    const fixture = TestBed.createComponent(GesturesHost);
    fixture.detectChanges();
    const element: HTMLElement = fixture.nativeElement.querySelector('p');
    const send = (type: string, x = 0, y = 0, time = 0) => {
      const event = new PointerEvent(type, {
        clientX: x,
        clientY: y,
        isPrimary: true,
        pointerType: 'touch',
      });
      // timeStamp is read-only on the prototype, so the wanted time is defined on the event
      // itself.
      Object.defineProperty(event, 'timeStamp', { value: time });
      element.dispatchEvent(event);
    };
    return { send, events: fixture.componentInstance.events };
  }

  // 80 px in 100 ms is 0.8 px/ms, above the 0.4 required; in 400 ms it is only 0.2. 29 px falls
  // short of 30, and 90 down outweighs 80 across.
  it.each([
    { case: 'a quick move to the left', x: -80, y: 20, time: 100, types: ['swipeleft'] },
    { case: 'a quick move to the right', x: 80, y: 20, time: 100, types: ['swiperight'] },
    { case: 'a slow move', x: 80, y: 0, time: 400, types: [] },
    { case: 'a short move', x: 29, y: 0, time: 10, types: [] },
    { case: 'a move down', x: 80, y: 90, time: 100, types: [] },
  ])('takes $case for $types', ({ x, y, time, types }) => {
    const { send, events } = open();
    send('pointerdown');
    send('pointerup', x, y, time);
    expect(events.map(({ type }) => type)).toEqual(types);
    // Holds for an empty list too, so the cases without a gesture pass here.
    expect(events.every(({ pointerType }) => pointerType === 'touch')).toBe(true);
  });

  it('counts the taps of a series', () => {
    const { send, events } = open();
    // 200 ms lies within the 300 ms of a series; the next pause, 700 ms, does not, and the count
    // starts again at 1.
    [0, 200, 900].forEach((time) => send('click', 0, 0, time));
    expect(events.map(({ tapCount }) => tapCount)).toEqual([1, 2, 1]);
  });

  it('tells a press from a tap, and from a finger that moves', () => {
    const { send, events } = open();
    send('pointerdown');
    vi.advanceTimersByTime(400);
    send('pointerup');
    // The click that follows a press gives no tap: the directive remembers the press until the
    // next pointerdown.
    send('click');
    expect(events.map(({ type }) => type)).toEqual(['press']);

    send('pointerdown');
    // 50 px is beyond the tolerance of 10, which stops the press timer; the one event left is the
    // earlier press.
    send('pointermove', 0, 50);
    vi.advanceTimersByTime(400);
    expect(events).toHaveLength(1);
  });
});
