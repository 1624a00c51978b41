/*
 * Draws a button with the short code of the current language, which opens a popover with one entry
 * per configured locale. A choice goes to the local settings, not to the translation service. The
 * label and the checked entry follow the current language of the translation service, so they
 * change only once that service has switched. Button and popover find each other by an id that
 * each instance makes for itself.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonPopover } from '@ionic/angular/ion-popover';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { caretDown } from 'ionicons/icons';
import { APP_LOCALES } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';

/**
 * Shared by all instances and only ever raised, so that no two of them get the same id.
 */
let count = 0;

/** Shows the language in use, and opens the list of all. */
@Component({
  selector: 'app-language-button',
  imports: [IonButton, IonIcon, IonPopover, TranslatePipe],
  template: `
    <ion-button
      [id]="buttonId"
      [fill]="solid() ? 'solid' : 'clear'"
      [color]="solid() ? 'secondary' : undefined"
      [attr.aria-label]="'COMMON.BTN_LANGUAGE' | translate"
      aria-haspopup="menu"
    >
      {{ currentLocaleCode() }}
      <ion-icon slot="end" name="caret-down" aria-hidden="true" />
    </ion-button>
    <ion-popover
      #popover
      [trigger]="buttonId"
      alignment="end"
      [arrow]="false"
      role="dialog"
      [attr.aria-label]="'COMMON.BTN_LANGUAGE' | translate"
    >
      <ng-template>
        <div class="languages" role="menu">
          @for (locale of locales; track locale.key) {
            <button
              type="button"
              role="menuitemradio"
              [attr.aria-checked]="locale.key === translate.currentLang()"
              [attr.lang]="locale.key"
              (click)="changeLanguage(locale.key); popover.dismiss()"
            >
              {{ locale.value }}
            </button>
          }
        </div>
      </ng-template>
    </ion-popover>
  `,
  styles: `
    .languages {
      padding: 8px 0;
    }
    button {
      display: block;
      width: 100%;
      min-height: 48px;
      padding: 0 16px;
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
      cursor: pointer;
    }
    button:hover {
      background: color-mix(in srgb, var(--ion-text-color) 6%, transparent);
    }
    [aria-checked='true'] {
      font-weight: 500;
      color: var(--ion-color-primary);
    }
  `,
})
export class LanguageButton {
  private readonly settings = inject(LocalSettingsService);
  protected readonly translate = inject(TranslateService);
  protected readonly locales = inject(APP_LOCALES);
  /**
   * The popover's trigger looks the button up by this id. A fixed one would tie several popovers
   * to the same button when more than one is on the page.
   */
  protected readonly buttonId = `language-button-${++count}`;

  /** Drawn on a picture, where it needs a ground of its own. */
  readonly solid = input(false);

  /**
   * Falls back to the fallback language, then to an empty text. Only the first two letters count:
   * "pt-BR" becomes "PT", so regional variants of one language look the same here.
   */
  readonly currentLocaleCode = computed(() =>
    (this.translate.currentLang() ?? this.translate.getFallbackLang() ?? '')
      .substring(0, 2)
      .toUpperCase(),
  );

  constructor() {
    addIcons({ caretDown });
  }

  /**
   * The template closes the popover right after this call, without waiting for the promise.
   */
  changeLanguage(locale: string): Promise<void> {
    return this.settings.apply({ locale });
  }
}
