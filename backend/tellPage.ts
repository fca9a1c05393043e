/** The page's document, told where its backend is before any of its own code runs. */
export function tellPage(document: string, settings: object): string {
  // The settings must not end the script that holds them.
  const json = JSON.stringify(settings).replaceAll('<', '\\u003c')
  return document.replace('<head>', () => `<head><script>__SHAREWICK__=${json}</script>`)
}
