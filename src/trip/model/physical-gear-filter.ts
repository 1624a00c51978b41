import { DateValue } from '@core/functions';

/** Chooses the gears that a vessel has used. */
export interface PhysicalGearFilter {
  /** Every list needs it. */
  vesselId?: number;
  /** Of trips that did not end before. */
  startDate?: DateValue | null;
  /** Of trips that ended before. */
  endDate?: DateValue | null;
  /** Of this trip; one of the device makes the device answer. */
  tripId?: number;
  /** The device leaves the gears of this trip out. */
  excludeTripId?: number;
}
