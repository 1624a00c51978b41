import {
  afterNextRender,
  booleanAttribute,
  Component,
  ElementRef,
  forwardRef,
  Input,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { MatButtonModule } from '@angular/material/button';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatIconModule } from '@angular/material/icon';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { debounceTime, fromEvent, isObservable, Observable, Subscription } from 'rxjs';
import { isNil, isNotNil, joinPropertiesPath } from '@core/functions';
import { CompareFn, DisplayFn, hasSameId } from '@core/form/autocomplete-field-config';
import { FieldButton } from './field-button.component';
import { fieldAccessor, FieldBase } from './field.base';

type Items = readonly unknown[] | null | undefined;

/** So long do the slides stand still once a swipe has ended. */
const SCROLL_END_DELAY_MS = 150;

/** Picks one item of a short list by swiping from one to the next. Without a value there is an empty input instead. */
@Component({
  selector: 'mat-swipe-field',
  imports: [
    FieldButton,
    MatButtonModule,
    MatFormFieldModule,
    MatIconModule,
    MatInputModule,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  providers: [fieldAccessor(forwardRef(() => MatSwipeField))],
  templateUrl: './swipe.field.html',
  styleUrls: ['./fields.scss', './swipe.field.scss'],
})
export class MatSwipeField extends FieldBase<unknown> {
  readonly displayAttributes = input<string[]>(['label', 'name']);
  readonly displayWith = input<DisplayFn>();
  readonly compareWithFn = input<CompareFn>(hasSameId);
  readonly clearable = input(false, { transform: booleanAttribute });
  readonly debug = input(false, { transform: booleanAttribute });

  protected readonly itemList = signal<readonly unknown[]>([]);
  protected readonly showSlides = signal(false);
  /** The slide that is shown, or that the slides are moving to. */
  protected readonly activeIndex = signal(0);
  /** Stands for the slides; always empty. */
  protected override readonly editor = new FormControl('');
  private readonly slides = viewChild<ElementRef<HTMLElement>>('slides');
  private readonly previousButton = viewChild('previousButton', { read: ElementRef });
  private readonly destroyed = new Subscription();
  private followedItems?: Subscription;
  /** The slides also scroll when their size changes: that is no choice. */
  private isSwiping = false;

  constructor() {
    super();
    afterNextRender(() => {
      const slides = this.slides()!.nativeElement;
      const observer = new ResizeObserver(() => this.scrollToSlide('instant'));
      observer.observe(slides);
      this.destroyed.add(() => observer.disconnect());
      if ('onscrollend' in slides) return;
      // Browsers that don't tell of it by themselves.
      const ended$ = fromEvent(slides, 'scroll').pipe(debounceTime(SCROLL_END_DELAY_MS));
      this.destroyed.add(ended$.subscribe(() => this.onScrollEnd()));
    });
  }

  @Input()
  set items(items: Items | Observable<Items>) {
    if (this.followedItems) {
      console.warn('[mat-swipe-field] Items received twice !');
      this.followedItems.unsubscribe();
      this.followedItems = undefined;
    }
    if (isObservable(items)) this.followedItems = items.subscribe((list) => this.loadItems(list));
    else this.loadItems(items);
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.followedItems?.unsubscribe();
    this.destroyed.unsubscribe();
  }

  /** Shows the slides. An empty field takes the first item. */
  override focus(): void {
    this.showSlides.set(true);
    setTimeout(() => this.previousButton()?.nativeElement.focus());
    if (isNil(this.value) && this.itemList().length) this.choose(0);
  }

  previous(): void {
    this.choose(this.activeIndex() - 1);
  }

  next(): void {
    this.choose(this.activeIndex() + 1);
  }

  clearValue(event: Event): void {
    event.stopPropagation();
    this.emitChange(null);
    this.showSlides.set(false);
  }

  protected show(value: unknown): void {
    this.showSlides.set(isNotNil(value));
    this.findSlide();
  }

  protected toText(item: unknown): string {
    const display = this.displayWith();
    if (display) return display(item);
    return isNil(item) ? '' : joinPropertiesPath(item, this.displayAttributes());
  }

  protected onFocusInput(event: Event): void {
    event.preventDefault();
    this.focus();
  }

  protected startSwipe(): void {
    this.isSwiping = true;
  }

  protected onScrollEnd(): void {
    const { scrollLeft, clientWidth } = this.slides()!.nativeElement;
    const index = Math.round(scrollLeft / clientWidth);
    // An earlier movement may end only now, after the key or finger that begins the next one.
    if (this.isSwiping && index !== this.activeIndex()) this.choose(index);
  }

  protected override emitChange(value: unknown): void {
    if (this.debug()) console.debug('[mat-swipe-field] New value: ', value);
    super.emitChange(value);
  }

  private choose(index: number): void {
    if (this.disabled || index < 0 || index >= this.itemList().length) return;
    this.activeIndex.set(index);
    this.scrollToSlide('smooth');
    this.emitChange(this.itemList()[index]);
  }

  private loadItems(items: Items): void {
    this.itemList.set(items ?? []);
    this.findSlide();
  }

  private findSlide(): void {
    if (isNil(this.value) || !this.itemList().length) return;
    const index = this.itemList().findIndex((item) => this.compareWithFn()(item, this.value));
    if (index < 0) console.warn('[mat-swipe-field] Item not found', this.value);
    this.activeIndex.set(Math.max(index, 0));
    // The slides may have to be drawn first.
    afterNextRender(() => this.scrollToSlide('instant'), { injector: this.injector });
  }

  private scrollToSlide(behavior: ScrollBehavior): void {
    this.isSwiping = false;
    const slides = this.slides()?.nativeElement;
    slides?.scrollTo?.({ left: this.activeIndex() * slides.clientWidth, behavior });
  }
}
