import { CdkAriaLive, CdkTrapFocus } from '@angular/cdk/a11y';
import { CdkObserveContent } from '@angular/cdk/observers';
import { CdkConnectedOverlay, CdkOverlayOrigin } from '@angular/cdk/overlay';
import { CdkTextareaAutosize } from '@angular/cdk/text-field';
import { MatAutocomplete, MatAutocompleteTrigger } from '@angular/material/autocomplete';
import { MatBadge } from '@angular/material/badge';
import { MatButton, MatIconButton } from '@angular/material/button';
import { MatCheckbox } from '@angular/material/checkbox';
import { MatChipGrid, MatChipInput, MatChipRemove, MatChipRow } from '@angular/material/chips';
import { MatOption, MatRipple } from '@angular/material/core';
import { MatDatepicker, MatDatepickerInput } from '@angular/material/datepicker';
import { MatDivider } from '@angular/material/divider';
import {
  MatAccordion,
  MatExpansionPanel,
  MatExpansionPanelActionRow,
  MatExpansionPanelDescription,
  MatExpansionPanelHeader,
  MatExpansionPanelTitle,
} from '@angular/material/expansion';
import {
  MatError,
  MatFormField,
  MatHint,
  MatLabel,
  MatPrefix,
  MatSuffix,
} from '@angular/material/form-field';
import { MatIcon } from '@angular/material/icon';
import { MatInput } from '@angular/material/input';
import { MatActionList, MatList, MatListItem } from '@angular/material/list';
import { MatMenu, MatMenuContent, MatMenuItem, MatMenuTrigger } from '@angular/material/menu';
import { MatPaginator } from '@angular/material/paginator';
import { MatProgressBar } from '@angular/material/progress-bar';
import { MatRadioButton, MatRadioGroup } from '@angular/material/radio';
import { MatSelect, MatSelectTrigger } from '@angular/material/select';
import { MatSlideToggle } from '@angular/material/slide-toggle';
import { MatSort, MatSortHeader } from '@angular/material/sort';
import { MatStep, MatStepLabel, MatStepper, MatStepperIcon } from '@angular/material/stepper';
import {
  MatCell,
  MatCellDef,
  MatColumnDef,
  MatHeaderCell,
  MatHeaderCellDef,
  MatHeaderRow,
  MatHeaderRowDef,
  MatRow,
  MatRowDef,
  MatTable,
} from '@angular/material/table';
import {
  MatTab,
  MatTabContent,
  MatTabGroup,
  MatTabLabel,
  MatTabLink,
  MatTabNav,
  MatTabNavPanel,
} from '@angular/material/tabs';
import { MatToolbar, MatToolbarRow } from '@angular/material/toolbar';
import { MatTooltip } from '@angular/material/tooltip';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { MatBooleanField } from '@shared/fields/boolean.field';
import { MatChipsField } from '@shared/fields/chips.field';
import { MatDateTimeField } from '@shared/fields/date-time.field';
import { MatDateField } from '@shared/fields/date.field';
import { MatDurationField } from '@shared/fields/duration.field';
import { MatLatLongField } from '@shared/fields/lat-long.field';
import { PanelDefaults } from '@shared/fields/panel-defaults';
import { SelectTyping } from '@shared/fields/select-typing.directive';
import { MatSwipeField } from '@shared/fields/swipe.field';
import { MatDateShortField } from '@shared/fields/year.field';
import { PaginatorLabels } from '@shared/paginator-i18n';

/**
 * The control kit and the application's own fields. One by one, not as the kit's modules: a template keeps what it uses
 * of the one, all of the other. The kit's dialogs are missing, since modals are those of the mobile kit.
 */
export const SharedMaterialModule = [
  CdkAriaLive,
  CdkTrapFocus,
  CdkObserveContent,
  CdkConnectedOverlay,
  CdkOverlayOrigin,
  CdkTextareaAutosize,
  MatAutocomplete,
  MatAutocompleteTrigger,
  MatBadge,
  MatButton,
  MatIconButton,
  MatCheckbox,
  MatChipGrid,
  MatChipInput,
  MatChipRemove,
  MatChipRow,
  MatOption,
  MatRipple,
  MatDatepicker,
  MatDatepickerInput,
  MatDivider,
  MatAccordion,
  MatExpansionPanel,
  MatExpansionPanelActionRow,
  MatExpansionPanelDescription,
  MatExpansionPanelHeader,
  MatExpansionPanelTitle,
  MatError,
  MatFormField,
  MatHint,
  MatLabel,
  MatPrefix,
  MatSuffix,
  MatIcon,
  MatInput,
  MatActionList,
  MatList,
  MatListItem,
  MatMenu,
  MatMenuContent,
  MatMenuItem,
  MatMenuTrigger,
  MatPaginator,
  MatProgressBar,
  MatRadioButton,
  MatRadioGroup,
  MatSelect,
  SelectTyping,
  MatSelectTrigger,
  MatSlideToggle,
  MatSort,
  MatSortHeader,
  MatStep,
  MatStepLabel,
  MatStepper,
  MatStepperIcon,
  MatCell,
  MatCellDef,
  MatColumnDef,
  MatHeaderCell,
  MatHeaderCellDef,
  MatHeaderRow,
  MatHeaderRowDef,
  MatRow,
  MatRowDef,
  MatTable,
  MatTab,
  MatTabContent,
  MatTabGroup,
  MatTabLabel,
  MatTabLink,
  MatTabNav,
  MatTabNavPanel,
  MatToolbar,
  MatToolbarRow,
  MatTooltip,
  MatAutocompleteField,
  MatBooleanField,
  MatChipsField,
  MatDateTimeField,
  MatDateField,
  MatDurationField,
  MatLatLongField,
  MatDateShortField,
  MatSwipeField,
  PaginatorLabels,
  PanelDefaults,
] as const;
