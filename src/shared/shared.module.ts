import { A11yModule } from '@angular/cdk/a11y';
import { DragDropModule } from '@angular/cdk/drag-drop';
import { ObserversModule } from '@angular/cdk/observers';
import { OverlayModule } from '@angular/cdk/overlay';
import { CommonModule } from '@angular/common';
import { ReactiveFormsModule } from '@angular/forms';
import { MatAutocompleteModule } from '@angular/material/autocomplete';
import { MatBadgeModule } from '@angular/material/badge';
import { MatButtonModule } from '@angular/material/button';
import { MatCheckboxModule } from '@angular/material/checkbox';
import { MatChipsModule } from '@angular/material/chips';
import { MatRippleModule } from '@angular/material/core';
import { MatDatepickerModule } from '@angular/material/datepicker';
import { MatDividerModule } from '@angular/material/divider';
import { MatExpansionModule } from '@angular/material/expansion';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatIconModule } from '@angular/material/icon';
import { MatInputModule } from '@angular/material/input';
import { MatListModule } from '@angular/material/list';
import { MatMenuModule } from '@angular/material/menu';
import { MatPaginatorModule } from '@angular/material/paginator';
import { MatProgressBarModule } from '@angular/material/progress-bar';
import { MatRadioModule } from '@angular/material/radio';
import { MatSelectModule } from '@angular/material/select';
import { MatSlideToggleModule } from '@angular/material/slide-toggle';
import { MatSortModule } from '@angular/material/sort';
import { MatStepperModule } from '@angular/material/stepper';
import { MatTableModule } from '@angular/material/table';
import { MatTabsModule } from '@angular/material/tabs';
import { MatToolbarModule } from '@angular/material/toolbar';
import { MatTooltipModule } from '@angular/material/tooltip';
import { RouterLink } from '@angular/router';
import {
  IonAvatar,
  IonBadge,
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardSubtitle,
  IonCardTitle,
  IonChip,
  IonCol,
  IonContent,
  IonFab,
  IonFabButton,
  IonFabList,
  IonFooter,
  IonGrid,
  IonHeader,
  IonIcon,
  IonImg,
  IonItem,
  IonItemDivider,
  IonItemGroup,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonPopover,
  IonProgressBar,
  IonReorder,
  IonReorderGroup,
  IonRow,
  IonSearchbar,
  IonSegment,
  IonSegmentButton,
  IonSkeletonText,
  IonSpinner,
  IonText,
  IonThumbnail,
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
import { MatBooleanField } from './fields/boolean.field';
import { MatDateTimeField } from './fields/date-time.field';
import { MatDateField } from './fields/date.field';
import { MatDurationField } from './fields/duration.field';
import { AppFormField } from './fields/form-field';
import { MatLatLongField } from './fields/lat-long.field';
import { MatDateShortField } from './fields/year.field';
import { AutofocusDirective } from './gestures/autofocus.directive';
import { GesturesDirective } from './gestures/gestures.directive';
import { MarkdownComponent } from './modals/markdown.component';
import { PreloadLink } from './routing/link-preloading';
import { ContentScroll } from './toolbar/content-scroll';
import { FormButtonsBar } from './toolbar/form-buttons-bar.component';
import { LoadingSpinner } from './toolbar/loading-spinner';
import { ModalToolbarComponent } from './toolbar/modal-toolbar.component';
import { ToolbarComponent } from './toolbar/toolbar.component';

// Sets of imports for pages, forms, tables and modals; a build keeps what a template uses. The parts of a set import
// what they need one by one, never the sets.

/** The framework's directives, the mobile kit and the translation. */
export const AuxSharedModule = [
  CommonModule,
  TranslatePipe,
  ContentScroll,
  IonAvatar,
  IonBadge,
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardSubtitle,
  IonCardTitle,
  IonChip,
  IonCol,
  IonContent,
  IonFab,
  IonFabButton,
  IonFabList,
  IonFooter,
  IonGrid,
  IonHeader,
  IonIcon,
  IonImg,
  IonItem,
  IonItemDivider,
  IonItemGroup,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonPopover,
  IonProgressBar,
  IonReorder,
  IonReorderGroup,
  IonRow,
  IonSearchbar,
  IonSegment,
  IonSegmentButton,
  IonSkeletonText,
  IonSpinner,
  IonText,
  IonThumbnail,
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

/** The control kit and the application's own fields. Its dialogs are left out: modals are those of the mobile kit. */
export const SharedMaterialModule = [
  A11yModule,
  MatAutocompleteModule,
  MatBadgeModule,
  MatButtonModule,
  MatCheckboxModule,
  MatChipsModule,
  MatDatepickerModule,
  MatDividerModule,
  MatExpansionModule,
  MatFormFieldModule,
  MatIconModule,
  MatInputModule,
  MatListModule,
  MatMenuModule,
  MatPaginatorModule,
  MatProgressBarModule,
  MatRadioModule,
  MatRippleModule,
  MatSelectModule,
  MatSlideToggleModule,
  MatSortModule,
  MatStepperModule,
  MatTableModule,
  MatTabsModule,
  MatToolbarModule,
  MatTooltipModule,
  ObserversModule,
  OverlayModule,
  MatBooleanField,
  MatDateField,
  MatDateShortField,
  MatDateTimeField,
  MatDurationField,
  MatLatLongField,
] as const;

/** What every feature needs, whatever its screens show. */
export const FeatureCommonModule = [CommonModule, TranslatePipe, SharedPipes] as const;

/** Everything that screens are assembled from. */
export const SharedModule = [
  AuxSharedModule,
  SharedMaterialModule,
  SharedPipes,
  DragDropModule,
  ReactiveFormsModule,
  RouterLink,
  PreloadLink,
  AppFormField,
  AutofocusDirective,
  FormButtonsBar,
  GesturesDirective,
  LoadingSpinner,
  MarkdownComponent,
  ModalToolbarComponent,
  ToolbarComponent,
] as const;
