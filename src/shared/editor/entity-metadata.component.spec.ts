import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { framePainted } from '@core/functions';
import { EntityMetadataComponent, RecordedEntity } from './entity-metadata.component';

describe('EntityMetadataComponent', () => {
  async function show(value: RecordedEntity): Promise<HTMLElement> {
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('en', {
      COMMON: { DATE_TIME_PATTERN: 'DD/MM HH:mm', DATE_TIME_SECONDS_PATTERN: 'DD/MM HH:mm:ss' },
    });
    translate.use('en');
    const fixture = TestBed.createComponent(EntityMetadataComponent);
    fixture.componentRef.setInput('value', value);
    fixture.detectChanges();
    await framePainted();
    fixture.detectChanges();
    return fixture.nativeElement;
  }
  const date = '2026-03-01T10:00:00';

  it('shows nothing of an entity that is not saved yet', async () => {
    const card = await show({ recorderPerson: { id: 1 }, creationDate: date });
    expect(card.textContent).toBe('');
  });

  it.each([
    {
      case: 'created and never changed',
      value: { creationDate: date, updateDate: date },
      texts: ['CREATED_ON'],
      breaks: 0,
    },
    {
      case: 'changed later',
      value: { creationDate: date, updateDate: '2026-03-02T10:00:00' },
      texts: ['CREATED_ON', 'UPDATED_ON'],
      breaks: 1,
    },
    {
      case: 'without creation date',
      value: { updateDate: date },
      texts: ['UPDATED_ON'],
      breaks: 0,
    },
  ])('dates an entity $case', async ({ value, texts, breaks }) => {
    const card = await show({ id: 1, ...value });
    expect(card.textContent?.match(/(CREATED|UPDATED)_ON/g)).toEqual(texts);
    expect(card.querySelectorAll('br')).toHaveLength(breaks);
  });

  it.each([
    {
      case: 'the picture of the recorder',
      person: { id: 7, avatar: '/me.png' },
      source: /me\.png$/,
    },
    { case: 'a drawn picture', person: { id: 7 }, source: /^data:image\/svg/ },
    { case: 'no picture of an unknown person', person: { firstName: 'Ann' }, source: undefined },
  ])('shows $case', async ({ person, source }) => {
    const card = await show({ id: 1, recorderPerson: person });
    const image = card.querySelector('img');
    if (source) expect(image?.src).toMatch(source);
    else expect(image).toBeNull();
  });
});
