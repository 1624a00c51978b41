import { print } from 'graphql';
import { gql } from './gql';

it('gives a query each of its fragments once, as they were read', () => {
  const place = gql`
    fragment Place on PlaceVO {
      id
    }
  `;
  const visit = gql`
    fragment Visit on VisitVO {
      place {
        ...Place
      }
    }
    ${place}
  `;
  const parts = gql`
    ${place}
    ${visit}
  `;
  const query = gql`
    query Visits {
      ${'visits'} {
        ...Visit
      }
    }
    ${parts}
    ${visit}
  `;
  expect(print(query).match(/(query|fragment) \w+/g)).toEqual([
    'query Visits',
    'fragment Place',
    'fragment Visit',
  ]);
  expect(query.definitions[1]).toBe(place.definitions[0]);
});
