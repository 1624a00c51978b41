/*
 * Opens the PMFM selection against a running peer and checks the order of its first page. The peer
 * is started once for the file, and the test logs in before it creates the modal.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { Platform } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { PeerFixture } from '@referential/services/peer-fixture';
import { SelectPmfmModal } from './select-pmfm.modal';

describe('SelectPmfmModal', () => {
  let peer: PeerFixture;

  // Starting the peer may take up to a minute.
  beforeAll(async () => (peer = await PeerFixture.start()), 60_000);
  afterAll(() => peer.close());

  it('begins with what is measured on individuals', async () => {
    await peer.open('supervisor@example.org', undefined, [
      Platform,
      provideRouter([]),
      provideTranslateService(),
    ]);
    // Without stored page settings the table keeps its default order.
    Object.assign(TestBed.inject(LocalSettingsService), { getPageSettings: () => undefined });
    const fixture = TestBed.createComponent(SelectPmfmModal);
    fixture.componentRef.setInput('filter', {});
    fixture.detectChanges();
    const { table } = fixture.componentInstance;
    await vi.waitFor(() => expect(table!.dataSource!.rows).toHaveLength(20));
    const matrices = table!.dataSource!.rows.map(({ currentData }) => currentData.matrix?.label);
    // The length of the stretch that ends with the last individual row: 0 when there is none.
    const individuals = matrices.lastIndexOf('INDIVIDUAL') + 1;
    expect(individuals).toBeGreaterThan(5);
    // A row of another matrix within that stretch would add its label to the set.
    expect(new Set(matrices.slice(0, individuals))).toEqual(new Set(['INDIVIDUAL']));
  });
});
