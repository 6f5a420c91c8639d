/** Keeps the top document where it is. Most addresses are refused on their way; about:blank and blob: make no request. */
export function keepAddress(): void {
  navigation.addEventListener('navigate', (event) => {
    const to = new URL(event.destination.url);
    if (to.origin + to.pathname !== location.origin + location.pathname) event.preventDefault();
  });
}
