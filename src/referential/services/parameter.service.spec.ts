/*
 * Tests what saving does to a parameter's values, with plain objects in place of the GraphQL
 * service, so that each test decides what the server answers. The first runs the cache update with
 * a prepared answer and checks the identifiers copied back; the second checks the variables handed
 * to the mutation.
 */
import { TestBed } from '@angular/core/testing';
import { ENVIRONMENT } from '@core/config/environment';
import { GraphqlService } from '@core/graphql/graphql.service';
import { Referential } from '@core/model';
import { ResponseCache } from '@core/storage/response-cache';
import { Parameter } from '@referential/model/parameter';
import { ParameterService } from './parameter.service';
import { ReferentialService } from './referential.service';

describe('ParameterService', () => {
  // Without a second argument the value has no identifier, which is how a new one looks.
  const value = (label: string, id?: number) => Object.assign(new Referential(), { id, label });

  function create(graphql: object): ParameterService {
    TestBed.configureTestingModule({
      providers: [
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: GraphqlService, useValue: graphql },
        { provide: ReferentialService, useValue: {} },
        { provide: ResponseCache, useValue: { clearGroup: async () => undefined } },
      ],
    });
    return TestBed.inject(ParameterService);
  }

  it('gives each new value its own identifier, so that the next save does not create it again', async () => {
    // The order differs from the list below on purpose. M keeps 1 and F takes 102 by label; the
    // two I's take 104 and 101 in the order of the answer; "renamed" matches no label and gets
    // 103, the one left over.
    const saved = [
      value('I', 104),
      value('U', 103),
      value('F', 102),
      value('M', 1),
      value('I', 101),
    ];
    const mutate = async ({ update }: { update: (cache: object, result: object) => void }) =>
      update(
        { evict: () => true },
        { data: { saveParameter: { id: 7, qualitativeValues: saved } } },
      );
    const values = [value('M', 1), value('F'), value('I'), value('I'), value('renamed')];
    const parameter = Object.assign(new Parameter(), { qualitativeValues: values });
    await create({ mutate }).save(parameter);
    expect(parameter.qualitativeValues.map(({ id }) => id)).toEqual([1, 102, 104, 101, 103]);
    expect(values.every(({ levelId }) => levelId === 7)).toBe(true);
  });

  it('deletes what the user has deleted, and no value that a colleague has added meanwhile', async () => {
    const stored = { id: 7, qualitativeValues: [value('M', 1), value('F', 2)] };
    const mutate = vi.fn();
    const service = create({ query: async () => ({ parameter: stored }), mutate });
    const parameter = (await service.load(7))!;
    // The query that save makes answers with this same object, so value 3 now exists on the server
    // but is not among the seen values 1 and 2.
    stored.qualitativeValues.push(value('I', 3));
    parameter.qualitativeValues!.shift();
    await service.save(parameter);
    const { qualitativeValues } = mutate.mock.lastCall![0].variables.parameter;
    // Value 1 was seen and then removed, so it stays out; value 3 was never seen, so it is added.
    expect(qualitativeValues.map(({ id }: Referential) => id)).toEqual([2, 3]);
  });
});
