/*
 * Keeps a list of short codes and their texts on the device, and swaps the codes for the texts.
 * The hook reads and stores the list, while the expansion is a pure function that also works
 * without React.
 */
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { readList, readObject, readText } from '#lib/read.ts'

export interface Snippet {
  id: string
  shortcode: string
  text: string
  description: string
}

const usual: readonly Snippet[] = [
  { id: 'nbsp', shortcode: ';nb', text: '\u00a0', description: 'Space that doesn’t break a line' },
  { id: 'dash', shortcode: ';--', text: '–', description: 'Dash' },
  { id: 'ellipsis', shortcode: ';..', text: '…', description: 'Ellipsis' },
]

/**
 * Only a stored value that isn't a list brings back the usual ones; a stored empty list stays
 * empty.
 */
const read = (stored: unknown): readonly Snippet[] =>
  Array.isArray(stored)
    ? readList(stored)
        .map(readObject)
        .map((snippet) => ({
          id: readText(snippet.id, ''),
          shortcode: readText(snippet.shortcode, ''),
          text: readText(snippet.text, ''),
          description: readText(snippet.description, ''),
        }))
    : usual

/** Puts texts in the places of their short codes, one after the other; nothing where there is none. */
export function expandShortcodes(text: string, snippets: readonly Snippet[]): string | undefined {
  // Each snippet works on the result of the one before, so a text put in early may itself hold a
  // later code and be expanded too. An empty code is passed over.
  const expanded = snippets.reduce(
    (result, { shortcode, text: full }) =>
      shortcode ? result.replaceAll(shortcode, () => full) : result,
    text,
  )
  // Asks the original text, so a code replaced by itself still counts as found.
  return snippets.some(({ shortcode }) => shortcode && text.includes(shortcode))
    ? expanded
    : undefined
}

/** Short codes that become texts while somebody types. This device remembers them. */
export function useSnippets() {
  const [snippets, store] = useStoredValue('versalo-snippets', read)
  return {
    snippets,
    addSnippet: (shortcode: string, text: string, description: string) =>
      store([...snippets, { id: crypto.randomUUID(), shortcode, text, description }]),
    removeSnippet: (id: string) => store(snippets.filter((snippet) => snippet.id !== id)),
    updateSnippet: (id: string, changed: Partial<Snippet>) =>
      store(snippets.map((snippet) => (snippet.id === id ? { ...snippet, ...changed } : snippet))),
    expandShortcodes: (text: string) => expandShortcodes(text, snippets),
  }
}
