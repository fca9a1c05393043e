import { escapeHtml } from '#lib/text.ts'
import type { Engine } from './engine/engine.ts'

interface Introduction {
  title: string
  /** Whose it is; some workspaces have no name of their own. */
  company: string | null
}

/** Pages by link that open without a password, and who says what they are called. */
const introduced = [
  { path: /^\/board\/([\w-]+)$/, words: 'select public.slatewell_introduce($1) as words' },
  {
    path: /^\/book\/([\w-]+)(?:\/([\w-]+))?\/?$/,
    words: 'select public.daymark_introduce($1, $2) as words',
  },
  {
    path: /^\/booking\/([0-9a-f]{64})$/,
    words: 'select public.daymark_introduce_booking($1) as words',
  },
  {
    path: /^\/company\/([\w-]+)$/,
    words: `select jsonb_build_object('title', company_name, 'company', headline) as words
      from public.sharewick_public_profile($1)`,
  },
  { path: /^\/deck\/([0-9a-f]{64})$/, words: 'select public.deckora_introduce($1) as words' },
  { path: /^\/form\/([\w-]+)$/, words: 'select public.inquira_introduce($1) as words' },
  {
    path: /^\/investor-update\/([0-9a-f]{64})$/,
    words: 'select public.sharewick_introduce_update($1) as words',
  },
  { path: /^\/offer\/([0-9a-f]{16})$/, words: 'select public.offerly_introduce($1) as words' },
  { path: /^\/page\/(\w+)\//, words: 'select public.heraldo_introduce($1) as words' },
  {
    path: /^\/proposals\/([0-9a-f]{64})$/,
    words: 'select public.dealwright_introduce($1) as words',
  },
]

/**
 * Messengers and mail programs show what a link leads to by the words in the page's head. They run none of its code, and
 * would announce a company's offer under our name.
 */
export async function introducePage(
  document: string,
  path: string,
  engine: Engine,
): Promise<string> {
  for (const { path: known, words } of introduced) {
    const asked = known.exec(path)?.slice(1)
    if (!asked) continue
    const { rows } = await engine.asOwner((db) =>
      db.query<{ words: Introduction | null }>(words, asked),
    )
    if (rows[0]?.words) return introduce(document, rows[0].words)
  }
  return document
}

function introduce(document: string, { title, company }: Introduction): string {
  const [name, whose] = [escapeHtml(title), escapeHtml(company ?? '')]
  return document
    .replace(/(<title>)[^<]*/, (_, start) => start + name)
    .replace(/(<meta property="og:title" content=")[^"]*/, (_, start) => start + name)
    .replace(
      /(<meta (?:name="description"|property="og:description") content=")[^"]*/g,
      (_, start) => start + whose,
    )
}
