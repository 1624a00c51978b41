/** Which page of a list a query asks for, and in which order: after the name of the query, and of its field. */
export const PAGE_PARAMETERS = '$offset: Int, $size: Int, $sortBy: String, $sortDirection: String';
export const PAGE_ARGUMENTS =
  'offset: $offset, size: $size, sortBy: $sortBy, sortDirection: $sortDirection';
