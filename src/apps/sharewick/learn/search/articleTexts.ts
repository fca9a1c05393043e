/** What the articles say, for the search. It is as large as all of them, so it is loaded beside the page. */
const sources = import.meta.glob<string>('../content/articles/*.tsx', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** The prose of a file: what stands between its tags, and its longer strings. */
const proseOf = (source: string): string => {
  const page = source.slice(source.indexOf('export default'))
  const between = page.matchAll(/[>}]([^<>{}]+)(?=[<{])/g)
  const strings = source.matchAll(/"([^"\n]+ [^"\n]+)"|'([^'\n]+ [^'\n]+)'/g)
  return [...between, ...strings].map(([, text, other]) => text ?? other).join(' ')
}

export const articleTexts: ReadonlyMap<string, string> = new Map(
  Object.entries(sources).map(([path, source]) => [
    path.slice(path.lastIndexOf('/') + 1, -'.tsx'.length),
    proseOf(source),
  ]),
)
