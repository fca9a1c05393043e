/*
 * Reads a gettext catalogue line by line into entries that remember where their translations and
 * flags stand in the text. Entries with a source text become numbered texts, and the one with an
 * empty id serves as the header, which tells the language and the plural rule. Writing compares
 * the translations with what each entry holds and collects edits for the changed places, then
 * brings the header in line. The offsets belong to the text that was parsed, so the edits must be
 * applied to that same text.
 */
import { languageCode } from './languages.ts'
import { pluralRule } from './plurals.ts'
import {
  type Edit,
  type FoundText,
  finished,
  type ParsedFile,
  segmentKey,
  type Translation,
  type Translations,
  withEdits,
} from './sourceFile.ts'

const unescaped: Record<string, string> = {
  n: '\n',
  t: '\t',
  r: '\r',
  a: '\x07',
  b: '\b',
  f: '\f',
  v: '\v',
}

/** What stands between a line's quotation marks. */
function stringIn(line: string): string {
  // Other signs than these end lines elsewhere, and are letters here.
  const inner = /"(.*)"/s.exec(line)?.[1] ?? ''
  // One pass from left to right keeps an escaped backslash before an "n" from turning into a line
  // break. Quotation marks and backslashes aren't in the table and stand for themselves.
  return inner.replace(/\\(.)/gs, (_, sign: string) => unescaped[sign] ?? sign)
}

const escapePo = (text: string) =>
  text.replace(
    /[\\"\n\t\r]/g,
    (sign) => ({ '\n': '\\n', '\t': '\\t', '\r': '\\r' })[sign] ?? `\\${sign}`,
  )

/** A string after its keyword; one of several lines stands below it, line by line. */
function written(keyword: string, text: string, lineEnd: string): string {
  // "a\nb" becomes an empty string after the keyword, then "a\n" and "b" on lines of their own.
  // "a\n" is a single line and stays beside the keyword, as does an empty text.
  const lines = text.match(/[^\n]*\n|[^\n]+$/g) ?? ['']
  return lines.length === 1
    ? `${keyword} "${escapePo(text)}"`
    : [`${keyword} ""`, ...lines.map((line) => `"${escapePo(line)}"`)].join(lineEnd)
}

interface Entry {
  context?: string
  id: string
  plural?: string
  /**
   * One for each msgstr, in the order in which they stand; the number in brackets isn't read.
   */
  targets: string[]
  isFuzzy: boolean
  /** Where its translations stand. */
  from: number
  to: number
  /** The line of its flags. */
  flags?: { from: number; to: number; text: string }
  /** Where the entry's own lines begin, after its comments. */
  start: number
  /**
   * The last of the extracted comments, while the list below holds them all.
   */
  comment?: string
  comments: string[]
}

type Field = 'context' | 'id' | 'plural' | 'target'

/** Every entry of a catalogue, its header among them. Lines of obsolete entries are comments. */
function entriesIn(text: string): Entry[] {
  const entries: Entry[] = []
  let current: Partial<Entry> = {}
  let field: Field | undefined
  // Comments and flags come before the entry they belong to, so they wait here until it begins.
  let told: Pick<Entry, 'comments' | 'comment' | 'flags'> = { comments: [] }

  const end = () => {
    const { id, targets, from, to, start } = current
    // A fragment without an id or without translations is dropped.
    if (id !== undefined && targets && from !== undefined) {
      const isFuzzy = /,\s*fuzzy\b/.test(current.flags?.text ?? '')
      entries.push({ comments: [], ...current, id, targets, from, to: to!, start: start!, isFuzzy })
    }
    current = {}
    field = undefined
  }
  const begin = (at: number) => {
    // A msgid right after a msgstr starts a new entry, even with no blank line between them. After
    // a msgctxt the entry has already begun, so it keeps its start and its context.
    if (current.targets) end()
    if (current.start === undefined) {
      current = { ...current, ...told, start: at }
      told = { comments: [] }
    }
  }

  // Empty lines don't match at all; a blank line shows up here only if it holds some white space,
  // such as the "\r" of a Windows line end.
  for (const { 0: whole, index } of text.matchAll(/[^\n]+/g)) {
    const line = whole.trim()
    const from = index + whole.search(/\S/)
    const to = from + line.length
    const keyword = /^(msgctxt|msgid_plural|msgid|msgstr(?:\[\d+\])?)(?=[\s"])/.exec(line)?.[1]
    if (line.startsWith('#') || !line) {
      if (current.targets) end()
      // What was said of an entry that is gone isn't said of the next one.
      if (line.startsWith('#~')) told = { comments: [] }
      else if (line.startsWith('#. ')) {
        told = { ...told, comment: line.slice(3), comments: [...told.comments, line.slice(3)] }
      } else if (line.startsWith('#,')) told = { ...told, flags: { from, to, text: line } }
    } else if (keyword === 'msgctxt') {
      begin(from)
      current.context = stringIn(line)
      field = 'context'
    } else if (keyword === 'msgid') {
      begin(from)
      current.id = stringIn(line)
      field = 'id'
    } else if (keyword === 'msgid_plural') {
      current.plural = stringIn(line)
      field = 'plural'
    } else if (keyword) {
      current.targets = [...(current.targets ?? []), stringIn(line)]
      // The first msgstr sets the start and every later line moves the end, so one edit can
      // replace all the forms together.
      current.from ??= from
      current.to = to
      field = 'target'
    } else if (line.startsWith('"') && field) {
      const more = stringIn(line)
      if (field === 'target') {
        current.targets!.push(current.targets!.pop()! + more)
        current.to = to
      } else current[field] = (current[field] ?? '') + more
    }
  }
  end()
  return entries
}

/**
 * Only blanks and tabs are skipped after the colon, so an empty field doesn't take its value from
 * the next line. Empty counts as missing, which lets a fallback apply.
 */
const headerField = (header: string, name: string) =>
  new RegExp(`^${name}:[ \\t]*(.*)$`, 'im').exec(header)?.[1]?.trim() || undefined

/** Both have to begin and to end their lines alike, or the catalogue can't be compiled. */
function withEndsOf(source: string, text: string): string {
  // An empty text means "not translated" and must not gain line breaks.
  if (!text) return text
  const begun =
    source.startsWith('\n') === text.startsWith('\n')
      ? text
      : source.startsWith('\n')
        ? `\n${text}`
        : text.replace(/^\n+/, '')
  if (source.endsWith('\n') === begun.endsWith('\n')) return begun
  return source.endsWith('\n') ? `${begun}\n` : begun.replace(/\n+$/, '')
}

/** The catalogue of a program that uses gettext. Old ones don't name their language, which is then `own`. */
export function parsePo(text: string, name: string, own?: string): ParsedFile {
  const all = entriesIn(text)
  const header = all.find(({ id }) => !id)
  // The position in this list gives an entry its number, both for its text and when writing, so
  // the two must use the same filter.
  const entries = all.filter(({ id }) => id.trim())
  const told = header?.targets[0] ?? ''
  const language = headerField(told, 'Language') ?? own
  // Fresh templates say "nplurals=INTEGER; plural=EXPRESSION;", which is a placeholder and is not
  // passed on as a rule.
  const rule = headerField(told, 'Plural-Forms')
  const texts = entries.map(
    ({ id, plural, targets, comment, comments, context, isFuzzy }): FoundText => ({
      source_text: id,
      ...(plural === undefined
        ? { target_text: targets[0] || undefined }
        : { plural: { source: plural, targets } }),
      ...(isFuzzy && { isDraft: true }),
      ...(comment && { tags: [comment] }),
      context_before: context,
      context_after: comments.join('\n') || undefined,
    }),
  )
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n'
  return {
    segments: finished(texts),
    metadata: { original_name: name, entry_count: texts.length, format: 'gettext-po' },
    file_type: 'text',
    target_language: language && languageCode(language),
    pluralRule: rule && !/INTEGER|EXPRESSION/.test(rule) ? rule : undefined,
    write(translations, target) {
      const isOwn = language !== undefined && languageCode(language) === languageCode(target)
      const edits = entries.flatMap((entry, i) => editsFor(entry, i + 1, translations, lineEnd))
      // Returning the text itself lets the caller see that nothing changed; the header isn't
      // touched either.
      if (isOwn && edits.length === 0) return text
      return withEdits(text, [...edits, ...headerEdits(header, target, isOwn, lineEnd)])
    },
  }
}

function editsFor(
  entry: Entry,
  number: number,
  translations: Translations,
  lineEnd: string,
): Edit[] {
  const { id, plural, targets } = entry
  const forms: Translation[] = []
  // Without a plural only form 0 is looked up. With one, the search ends at the first form that is
  // missing.
  for (let form = 0; plural !== undefined || form === 0; form += 1) {
    const found = translations.get(segmentKey(number, form))
    if (!found) break
    forms.push(found)
  }
  const texts = forms.map((form) => withEndsOf(id, form.text))
  // A catalogue in another language has no translation here, and as many forms as before until it gets some.
  const wanted = texts.length ? texts : targets.map(() => '')
  const isSame = wanted.length === targets.length && wanted.every((text, i) => text === targets[i])
  // With one of its forms missing, a program would show nothing for some numbers.
  const isPartial = !isSame && !wanted.every(Boolean)
  // If ["Datei", ""] replaces two empty forms, the entry becomes a draft. One that is left wholly
  // empty never does.
  const isDraft = wanted.some(Boolean) && (isPartial || forms.some((form) => form.isDraft))
  const edits: Edit[] = []
  if (!isSame) {
    const text = wanted
      .map((each, i) => written(plural === undefined ? 'msgstr' : `msgstr[${i}]`, each, lineEnd))
      .join(lineEnd)
    edits.push({ from: entry.from, to: entry.to, text })
  }
  // An entry that was empty and stays empty keeps its flags.
  if (isDraft !== entry.isFuzzy && (!isSame || wanted.some(Boolean))) {
    edits.push(...flagEdits(entry, isDraft, lineEnd))
  }
  return edits
}

/** Programs don't show what is marked as fuzzy. */
function flagEdits({ flags, start }: Entry, isFuzzy: boolean, lineEnd: string): Edit[] {
  // "#, fuzzy, c-format" gives "fuzzy" and "c-format"; without the draft mark the line becomes "#,
  // c-format".
  const names = (flags?.text.slice(2).split(',') ?? []).map((flag) => flag.trim()).filter(Boolean)
  const kept = names.filter((flag) => flag !== 'fuzzy')
  const next = isFuzzy ? ['fuzzy', ...kept] : kept
  const line = `#, ${next.join(', ')}`
  // A new line of flags goes after the comments, right above the entry's first keyword. If "fuzzy"
  // was the only flag, the line goes away together with its line end.
  if (!flags) return isFuzzy ? [{ from: start, to: start, text: line + lineEnd }] : []
  return next.length
    ? [{ from: flags.from, to: flags.to, text: line }]
    : [{ from: flags.from, to: flags.to + lineEnd.length, text: '' }]
}

function headerEdits(
  header: Entry | undefined,
  language: string,
  isOwn: boolean,
  lineEnd: string,
): Edit[] {
  const told = header?.targets[0] ?? ''
  // A catalogue already in the target language keeps its own plural rule. The charset has to say
  // UTF-8 in either case, because the result is encoded that way.
  const fields: [name: string, value: string][] = [
    ...(isOwn
      ? []
      : ([
          ['Language', language],
          ['Plural-Forms', pluralRule(language)],
        ] as [string, string][])),
    ...(/charset=utf-?8/i.test(told)
      ? []
      : [['Content-Type', 'text/plain; charset=UTF-8'] as [string, string]]),
  ]
  if (!fields.length) return []
  const next = fields.reduce((text, [name, value]) => {
    const line = new RegExp(`^${name}:.*$`, 'im')
    // The value comes from a function so that a "$" in it would not be read as a replacement
    // pattern. A field that is missing is added at the end.
    if (line.test(text)) return text.replace(line, () => `${name}: ${value}`)
    return `${text}${text && !text.endsWith('\n') ? '\n' : ''}${name}: ${value}\n`
  }, told)
  const text = [
    'msgstr ""',
    ...next
      .split('\n')
      .filter(Boolean)
      .map((line) => `"${escapePo(line)}\\n"`),
  ].join(lineEnd)
  // Without a header, a new one goes to the very top, parted from the first entry by a blank line.
  if (!header) return [{ from: 0, to: 0, text: `msgid ""${lineEnd}${text}${lineEnd}${lineEnd}` }]
  return [
    { from: header.from, to: header.to, text },
    ...(header.isFuzzy ? flagEdits(header, false, lineEnd) : []),
  ]
}
