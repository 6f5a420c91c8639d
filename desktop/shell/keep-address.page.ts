/** Keeps the top document where it is. Most addresses are refused on their way; about:blank and blob: make no request. */
export function keepAddress(): void {
  navigation.addEventListener('navigate', (event) => {
    // Even another #hash would make it a stranger to the main process.
    if (event.destination.url !== location.href) event.preventDefault();
  });
}
