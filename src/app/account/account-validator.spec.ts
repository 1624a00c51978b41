/*
 * Checks the form group that the account validator builds, with an account service reduced to a
 * list of additional fields. One test looks at the defaults, the other takes a valid form and
 * breaks it field by field.
 */
import { TestBed } from '@angular/core/testing';
import { AccountService } from '@core/account/account.service';
import { StatusIds } from '@core/model';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { AccountValidatorService } from './account-validator';

const PUBKEY = 'BB8jHJVL69vBeryJ3F3FqnW2iahmDUE5pw6yaVNpAySS';

describe('AccountValidatorService', () => {
  // The two differ in where they are required. Only `department` is required for accounts, so an
  // account without a vessel must still be valid.
  const additionalFields: FormFieldDefinition[] = [
    {
      key: 'department',
      label: 'Department',
      type: 'entity',
      extra: { account: { required: true } },
    },
    {
      key: 'vessel',
      label: 'Vessel',
      type: 'entity',
      extra: { registration: { required: true } },
    },
  ];
  let service: AccountValidatorService;

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [{ provide: AccountService, useValue: { additionalFields } }],
    });
    service = TestBed.inject(AccountValidatorService);
  });

  it('starts a new account as a guest whose address is to be confirmed', () => {
    const form = service.getFormGroup();
    expect(form.value).toMatchObject({ mainProfile: 'GUEST', statusId: StatusIds.TEMPORARY });
    expect(service.getFormGroup({ profiles: ['USER', 'ADMIN'] }).value.mainProfile).toBe('ADMIN');
  });

  it('asks for what an account needs, additional fields included', () => {
    // Both names have exactly two characters, the shortest length allowed.
    const form = service.getFormGroup({
      lastName: 'Ås',
      firstName: 'Li',
      email: 'li@example.org',
      pubkey: PUBKEY,
      department: { id: 3 },
    });
    expect(form.valid).toBe(true);

    // `firstName` is left alone and so must not show up among the wrong ones. The vessel is wrong
    // although optional, because typed text is not an entity.
    form.patchValue({
      lastName: 'A',
      email: 'li',
      pubkey: 'key',
      department: null,
      vessel: 'typed',
    });
    const wrong = Object.keys(form.controls).filter((name) => form.controls[name].invalid);
    expect(wrong).toEqual(['lastName', 'email', 'pubkey', 'department', 'vessel']);
  });
});
