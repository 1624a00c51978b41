/**
 * Whether an address from outside leads to a page or a file of the web. Others must not be opened: "javascript:…" would
 * run with all rights of the user.
 */
export function isWebAddress(address: string): boolean {
  return (
    URL.canParse(address, document.baseURI) &&
    /^https?:$/.test(new URL(address, document.baseURI).protocol)
  );
}
