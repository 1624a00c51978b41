import { Injectable } from '@angular/core';
import { Dayjs } from 'dayjs';
import { Observable } from 'rxjs';
import { LatLongFormat } from '@core/config/environment';
import { FormFieldDefinition } from '@shared/fields/form-field-definition';
import {
  HistoryPageReference,
  LocalSettings,
  OfflineFeature,
  PageSettings,
  UsageMode,
} from './local-settings';

export interface ApplySettingsOptions {
  /** Write now and wait for it. */
  persistImmediate?: boolean;
  emitEvent?: boolean;
}

export interface PageHistoryOptions {
  removePathQueryParams?: boolean;
  removeTitleSmallTag?: boolean;
}

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Keeps the settings of this installation, in memory and on the device. */
@Injectable({ providedIn: 'root' })
export class LocalSettingsService {
  readonly onChange: Observable<LocalSettings> = new Observable();
  readonly optionDefs: FormFieldDefinition[] = [];

  get started(): boolean {
    return soon();
  }
  get settings(): LocalSettings {
    return soon();
  }
  get locale(): string {
    return soon();
  }
  get latLongFormat(): LatLongFormat {
    return soon();
  }
  get usageMode(): UsageMode {
    return soon();
  }
  get mobile(): boolean {
    return soon();
  }
  set mobile(_value: boolean) {
    soon();
  }
  get touchUi(): boolean {
    return soon();
  }
  set touchUi(_value: boolean) {
    soon();
  }
  get pageHistory(): HistoryPageReference[] {
    return soon();
  }

  start(): Promise<LocalSettings> {
    return soon();
  }
  ready(): Promise<LocalSettings> {
    return soon();
  }
  isUsageMode(_mode: UsageMode): boolean {
    return soon();
  }
  isOnFieldMode(_mode?: UsageMode): boolean {
    return soon();
  }

  apply(_changes: Partial<LocalSettings>, _options?: ApplySettingsOptions): Promise<void> {
    return soon();
  }
  applyProperty<K extends keyof LocalSettings>(
    _field: K,
    _value: LocalSettings[K],
    _options?: ApplySettingsOptions,
  ): Promise<void> {
    return soon();
  }

  getProperty(_key: string | FormFieldDefinition, _default?: unknown): string | undefined {
    return soon();
  }
  getPropertyAsBoolean(
    _key: string | FormFieldDefinition,
    _default?: unknown,
  ): boolean | undefined {
    return soon();
  }
  getPropertyAsInt(_key: string | FormFieldDefinition, _default?: unknown): number | undefined {
    return soon();
  }
  getPropertyAsNumbers(
    _key: string | FormFieldDefinition,
    _default?: unknown,
  ): number[] | undefined {
    return soon();
  }
  getPropertyAsStrings(
    _key: string | FormFieldDefinition,
    _default?: unknown,
  ): string[] | undefined {
    return soon();
  }
  setProperty(_key: string | FormFieldDefinition, _value: unknown): void {
    soon();
  }
  getFieldDisplayAttributes(_fieldName: string, _defaultAttributes?: string[]): string[] {
    return soon();
  }
  registerOption(_definition: FormFieldDefinition): void {
    soon();
  }
  registerOptions(_definitions?: FormFieldDefinition[]): void {
    soon();
  }

  getPageSettings<T = PageSettings>(_pageId: string, _settingName?: string): T | undefined {
    return soon();
  }
  savePageSetting(_pageId: string, _value: unknown, _settingName?: string): Promise<void> {
    return soon();
  }
  getPageFieldDefaultValue<T = unknown>(_pageId: string, _fieldName: string): T | undefined {
    return soon();
  }

  getOfflineFeature<F = Record<string, unknown>>(_name: string): OfflineFeature<F> | undefined {
    return soon();
  }
  getOfflineFeatureLastSyncDate(_name: string): Dayjs | undefined {
    return soon();
  }
  hasOfflineFeature(_name?: string): boolean {
    return soon();
  }
  saveOfflineFeature<F = Record<string, unknown>>(_feature: OfflineFeature<F>): void {
    soon();
  }
  markOfflineFeatureAsSync(_name: string): void {
    soon();
  }
  removeOfflineFeatures(): void {
    soon();
  }

  addToPageHistory(_page: HistoryPageReference, _options?: PageHistoryOptions): Promise<void> {
    return soon();
  }
  removePageHistory(_path: string): Promise<boolean> {
    return soon();
  }
  clearPageHistory(): Promise<void> {
    return soon();
  }

  restoreLocally(): Promise<LocalSettings> {
    return soon();
  }
  persistLocally(_immediate?: boolean): Promise<void> {
    return soon();
  }
  resetData(): void {
    soon();
  }
}
