import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { EntitySource } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { PeerFixture } from '@referential/services/peer-fixture';
import { Trip } from '@trip/model/trip';
import { TripService } from './trip.service';

/** What the user types, by the label of the PMFM, and what the server is to receive. */
const TYPED: Record<string, [text: string, value: unknown]> = {
  LEG_NAME: ['North', 'North'],
  CALIBRATION_DAY: ['12/31/2025', '2025-12-31T00:00:00.000Z'],
  STEAMING_TIME: ['000:20', 0.33],
  WATER_TEMPERATURE: ['-1.5', -1.5],
};

it('brings a trip with a measure of every kind to the server and back', async () => {
  const peer = await PeerFixture.start();
  try {
    await peer.open('user@example.org', peer.storage, [provideTranslateService()]);
    await TestBed.inject(EntitiesStorage).start();
    const trips = TestBed.inject(TripService);

    const show = async (trip: Trip): Promise<ComponentFixture<MeasurementsForm>> => {
      const fixture = TestBed.createComponent(MeasurementsForm);
      const form = fixture.componentInstance;
      form.entityName = 'VesselUseMeasurement';
      form.acquisitionLevel = 'TRIP';
      form.programLabel = trip.program!.label;
      form.value = trip.measurements;
      form.enable();
      fixture.detectChanges();
      await form.ready();
      await fixture.whenStable();
      // On a busy computer, fields are still being filled by then.
      await vi.waitFor(() => expect(form.pending).toBe(false), { timeout: 10_000 });
      await fixture.whenStable();
      return fixture;
    };
    const trip = Trip.fromObject({
      program: { id: 7, label: 'SURVEY' },
      vesselSnapshot: { id: 2, name: 'Bag Ruz' },
      departureDateTime: '2026-10-20T04:00:00.000Z',
      departureLocation: { id: 17 },
    } as EntitySource<Trip>);
    const { nativeElement, componentInstance: form } = await show(trip);
    const pmfms = form.$pmfms.value!;
    const idOf = (name: string) => pmfms.find(({ label }) => label === name)!.id;
    for (const [label, [text]] of Object.entries(TYPED)) {
      const index = pmfms.findIndex((pmfm) => pmfm.label === label);
      const input = nativeElement.querySelectorAll('app-pmfm-field')[index].querySelector('input');
      input.value = text;
      input.dispatchEvent(new Event('input'));
    }
    form.form.get(String(idOf('LONGITUDE_OF_BUOY')))!.setValue(-4.5020512);
    await vi.waitFor(() => expect(form.valid).toBe(true));

    trip.measurements = form.value;
    const saved = await trips.save(trip);
    const received = JSON.stringify(await peer.takeLog());
    const loaded = await trips.load(saved.id!, { fetchPolicy: 'network-only' });
    const values = MeasurementUtils.toMeasurementValues(loaded!.measurements);
    for (const [label, [, value]] of Object.entries(TYPED))
      expect(values[idOf(label)!]).toBe(value);
    expect([values[idOf('IS_SAMPLING')!], values[idOf('FUEL_COST')!]]).toEqual([0, 0]);
    expect(received).toContain('"numericalValue":-4.5020512');

    const again = (await show(loaded!)).componentInstance;
    expect(MeasurementUtils.toMeasurementValues(again.value)).toMatchObject(values);
  } finally {
    await peer.close();
  }
}, 60_000);
