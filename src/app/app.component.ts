import { Component, DOCUMENT, inject, Injector, signal } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { RouterOutlet } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { throttleTime } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { joinPropertiesPath, toPlainText } from '@core/functions';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import type { ReferentialRefFilter } from '@referential/services/referential-ref.service';
import { ClosingTab } from '@shared/routing/closing-tab';
import { whenIdle } from '@shared/routing/link-preloading';
import { PatientImport } from './install/patient-import';
import { MenuComponent } from './menu/menu.component';
import { applyThemeColors, ThemeColors } from './theme-colors';

const SETTINGS_THROTTLE_MS = 400;

/** Starts the application, and gives it the name, the icon and the colours that its server chose. */
@Component({
  selector: 'app-root',
  imports: [IonApp, MenuComponent, RouterOutlet],
  template: `
    <ion-app>
      <app-menu [logo]="logo()" [appName]="appName()">
        <div id="menu-content" tabindex="-1"><router-outlet /></div>
      </app-menu>
    </ion-app>
  `,
})
export class AppComponent {
  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly platform = inject(PlatformService);
  private readonly accounts = inject(AccountService);
  private readonly configuration = inject(ConfigService);
  private readonly settings = inject(LocalSettingsService);

  readonly logo = signal<string | undefined>(undefined);
  readonly appName = signal<string | undefined>(undefined);

  constructor() {
    inject(ClosingTab).watch();
    this.start().catch((error) => console.error('[app] Unable to start', error));
  }

  async start(): Promise<void> {
    console.info('[app] Starting...');
    await this.settings.ready();
    // Before the first page: it may be the list of users, which has a column for each of them.
    this.addAccountFields();
    await this.platform.start();
    this.configuration.config.subscribe((config) => this.onConfigChanged(config));
    whenIdle(() => void this.addCustomSVGIcons());
    whenIdle(() => void this.createOverlayLandmark());
    whenIdle(() => void this.sendWaitingRecords());
    whenIdle(() => void this.registerUserEventActions());
    console.info('[app] Starting [OK]');
  }

  onConfigChanged(config: Configuration): void {
    this.logo.set(config.smallLogo || config.largeLogo);
    this.appName.set(config.label);
    const title = [config.label, toPlainText(config.name ?? '')].filter(Boolean).join(' - ');
    this.document.getElementById('appTitle')!.textContent = title;
    const icon = config.getProperty(CoreConfigOptions.FAVICON);
    if (icon) this.document.getElementById('appFavicon')!.setAttribute('href', icon);
    this.updateTheme({
      colors: {
        primary: config.getProperty(CoreConfigOptions.COLOR_PRIMARY),
        secondary: config.getProperty(CoreConfigOptions.COLOR_SECONDARY),
        tertiary: config.getProperty(CoreConfigOptions.COLOR_TERTIARY),
        success: config.getProperty(CoreConfigOptions.COLOR_SUCCESS),
        warning: config.getProperty(CoreConfigOptions.COLOR_WARNING),
        accent: config.getProperty(CoreConfigOptions.COLOR_ACCENT),
        danger: config.getProperty(CoreConfigOptions.COLOR_DANGER),
      },
    });
  }

  updateTheme(theme?: { colors?: ThemeColors }): void {
    if (!theme?.colors) return;
    console.info('[app] Changing theme colors ', theme);
    applyThemeColors(theme.colors, this.document.documentElement.style);
  }

  /** Every form with account fields asks for the department, shown as this device's settings say. */
  addAccountFields(): void {
    console.debug('[app] Add additional account fields...');
    const attributes = this.settings.getFieldDisplayAttributes('department');
    const autocomplete: NonNullable<FormFieldDefinition['autocomplete']> = {
      service: {
        suggest: (value, filter) => this.suggestDepartments(value, filter as ReferentialRefFilter),
      },
      filter: { entityName: 'Department' },
      ...displayOf(attributes),
      columnSizes: attributes.map((attribute) => (attribute === 'label' ? 3 : undefined)),
    };
    this.accounts.registerAdditionalField({
      key: 'department',
      label: 'USER.DEPARTMENT.TITLE',
      type: 'entity',
      autocomplete,
      extra: {
        registration: { required: true },
        account: { required: true, disabled: true },
      },
    });
    this.settings.onChange
      .pipe(throttleTime(SETTINGS_THROTTLE_MS, undefined, { leading: true, trailing: true }))
      .subscribe(() => {
        const changed = this.settings.getFieldDisplayAttributes('department');
        Object.assign(autocomplete, displayOf(changed));
      });
  }

  private async suggestDepartments(value: unknown, filter: ReferentialRefFilter) {
    const { ReferentialRefService } = await import('@referential/services/referential-ref.service');
    return this.injector.get(ReferentialRefService).suggest(value, filter);
  }

  private fetch<T>(code: () => Promise<T>): Promise<T> {
    return this.injector.get(PatientImport).load(code);
  }

  /** From now on, also after each connection and login. */
  private async sendWaitingRecords(): Promise<void> {
    const { OutboxSchedule } = await this.fetch(() => import('@data/services/outbox-schedule'));
    this.injector.get(OutboxSchedule).start();
  }

  private async registerUserEventActions(): Promise<void> {
    const { registerUserEventActions } = await this.fetch(() => import('./app-user-event-actions'));
    registerUserEventActions(this.injector);
  }

  private async createOverlayLandmark(): Promise<void> {
    const { OverlayLandmark } = await this.fetch(() => import('@shared/modals/overlay-landmark'));
    this.injector.get(OverlayLandmark).create();
  }

  /** Their registry comes with the control kit, which the first page does without. */
  async addCustomSVGIcons(): Promise<void> {
    const { MatIconRegistry } = await this.fetch(() => import('@angular/material/icon'));
    const address = this.sanitizer.bypassSecurityTrustResourceUrl('assets/icons/fish.svg');
    this.injector.get(MatIconRegistry).addSvgIcon('fish', address);
  }
}

function displayOf(attributes: string[]) {
  return {
    attributes,
    displayWith: (department: unknown) =>
      department ? joinPropertiesPath(department, attributes) : '',
  };
}
