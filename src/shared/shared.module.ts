import { CdkDrag, CdkDragHandle, CdkDropList } from '@angular/cdk/drag-drop';
import { AsyncPipe, NgClass, NgStyle, NgTemplateOutlet } from '@angular/common';
import { ReactiveFormsModule } from '@angular/forms';
import { RouterLink } from '@angular/router';
import {
  IonAvatar,
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardSubtitle,
  IonCardTitle,
  IonContent,
  IonFab,
  IonFabButton,
  IonFooter,
  IonHeader,
  IonIcon,
  IonItem,
  IonItemDivider,
  IonLabel,
  IonList,
  IonListHeader,
  IonPopover,
  IonProgressBar,
  IonReorder,
  IonReorderGroup,
  IonSearchbar,
  IonSkeletonText,
  IonSpinner,
  IonTitle,
  IonToggle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import {
  ArrayFirstPipe,
  ArrayPluckPipe,
  IsArrayLengthPipe,
  IsEmptyArrayPipe,
  IsNotEmptyArrayPipe,
} from '@core/pipes/array.pipes';
import {
  DateDiffDurationPipe,
  DateFormatPipe,
  DateFromNowPipe,
  DurationPipe,
} from '@core/pipes/date.pipes';
import { DepartmentToStringPipe } from '@core/pipes/department-to-string.pipe';
import { HighlightPipe } from '@core/pipes/highlight.pipe';
import {
  LatitudeFormatPipe,
  LatLongFormatPipe,
  LongitudeFormatPipe,
} from '@core/pipes/lat-long.pipes';
import { MapGetPipe, MapKeysPipe, MapValuesPipe } from '@core/pipes/map.pipes';
import { EvenPipe, MathAbsPipe, NumberFormatPipe, OddPipe } from '@core/pipes/number.pipes';
import { ReferentialToStringPipe } from '@core/pipes/referential-to-string.pipe';
import { TranslateContextPipe, TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { ErrorTextPipe } from '@shared/fields/error-text.pipe';
import { AppFormField } from '@shared/fields/form-field';
import { LongTextField } from '@shared/fields/long-text.field';
import { NumberInput } from '@shared/fields/number-input';
import { LabelledComponent } from '@shared/forms/labelled.component';
import { ListForm } from '@shared/forms/list.form';
import { PropertiesForm } from '@shared/forms/properties.form';
import { RowButtonsComponent } from '@shared/forms/row-buttons.component';
import { AutofocusDirective } from '@shared/gestures/autofocus.directive';
import { GesturesDirective } from '@shared/gestures/gestures.directive';
import { MarkdownComponent } from '@shared/modals/markdown.component';
import { PreloadLink } from '@shared/routing/link-preloading';
import { AddButtonComponent } from '@shared/toolbar/add-button.component';
import { ContentScroll } from '@shared/toolbar/content-scroll';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { FormButtonsBar } from '@shared/toolbar/form-buttons-bar.component';
import { IconButtonComponent } from '@shared/toolbar/icon-button.component';
import { LoadingSpinner } from '@shared/toolbar/loading-spinner';
import { ModalFooterComponent } from '@shared/toolbar/modal-footer.component';
import { ModalToolbarComponent } from '@shared/toolbar/modal-toolbar.component';
import { TitleDirective } from '@shared/toolbar/title.directive';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { SharedMaterialModule } from './shared-material.module';

// Sets of imports for pages, forms, tables and modals; a build keeps what a template uses. What is in these imports
// what it needs one by one, never the sets. Here, imports by "@shared/" let other folders use the sets.

/** The framework's directives and the translation. */
export const SharedBaseModule = [
  AsyncPipe,
  NgClass,
  NgStyle,
  NgTemplateOutlet,
  TranslatePipe,
] as const;

/** Those, and the mobile kit. */
export const AuxSharedModule = [
  SharedBaseModule,
  ContentScroll,
  IonAvatar,
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardSubtitle,
  IonCardTitle,
  IonContent,
  IonFab,
  IonFabButton,
  IonFooter,
  IonHeader,
  IonIcon,
  IonItem,
  IonItemDivider,
  IonLabel,
  IonList,
  IonListHeader,
  IonPopover,
  IonProgressBar,
  IonReorder,
  IonReorderGroup,
  IonSearchbar,
  IonSkeletonText,
  IonSpinner,
  IonTitle,
  IonToggle,
  IonToolbar,
] as const;

export const SharedPipes = [
  ArrayFirstPipe,
  ArrayPluckPipe,
  DateDiffDurationPipe,
  DateFormatPipe,
  DateFromNowPipe,
  DepartmentToStringPipe,
  DurationPipe,
  EvenPipe,
  HighlightPipe,
  IsArrayLengthPipe,
  IsEmptyArrayPipe,
  IsNotEmptyArrayPipe,
  LatitudeFormatPipe,
  LatLongFormatPipe,
  LongitudeFormatPipe,
  MapGetPipe,
  MapKeysPipe,
  MapValuesPipe,
  MathAbsPipe,
  NumberFormatPipe,
  OddPipe,
  ReferentialToStringPipe,
  TranslateContextPipe,
  TranslateHtmlPipe,
] as const;

/** What every feature needs, whatever its screens show. */
export const FeatureCommonModule = [SharedBaseModule, SharedPipes] as const;

/** Everything that screens are assembled from. */
export const SharedModule = [
  AuxSharedModule,
  SharedMaterialModule,
  SharedPipes,
  CdkDrag,
  CdkDragHandle,
  CdkDropList,
  ReactiveFormsModule,
  RouterLink,
  PreloadLink,
  AddButtonComponent,
  AppFormField,
  ErrorLineComponent,
  ErrorTextPipe,
  LongTextField,
  NumberInput,
  PropertiesForm,
  AutofocusDirective,
  FormButtonsBar,
  GesturesDirective,
  IconButtonComponent,
  LabelledComponent,
  ListForm,
  LoadingSpinner,
  MarkdownComponent,
  ModalFooterComponent,
  ModalToolbarComponent,
  RowButtonsComponent,
  TitleDirective,
  ToolbarComponent,
] as const;
