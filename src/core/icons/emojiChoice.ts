import { deviceRecord } from '#core/data/deviceRecord.ts'
import { readList, readOneOf } from '#lib/read.ts'
import { withFirst } from './iconPreferences.ts'

export const SKIN_TONES = [
  { id: 'default', modifier: '' },
  { id: 'light', modifier: '\u{1F3FB}' },
  { id: 'medium-light', modifier: '\u{1F3FC}' },
  { id: 'medium', modifier: '\u{1F3FD}' },
  { id: 'medium-dark', modifier: '\u{1F3FE}' },
  { id: 'dark', modifier: '\u{1F3FF}' },
] as const
export type SkinTone = (typeof SKIN_TONES)[number]['id']

/** Each a single sign: hands, people, gestures, roles, and figures of tales. */
export const SKIN_TONE_EMOJIS: ReadonlySet<string> = new Set(
  Array.from(
    '👋🤚🖐✋🖖👌🤌✌🤞🤟🤘🤙👈👉👆👇☝👍👎✊👊🤛🤜👏🙌👐🤲🤝🙏💪' +
      '👶🧒👦👧🧑👱👨👩🧔👴👵' +
      '🙍🙎🙅🙆💁🙋🧏🙇🤦🤷' +
      '👮🕵💂🥷👷🤴👸👳👲🧕🤵👰🤰🫃🫄🤱' +
      '👼🎅🤶🦸🦹🧙🧚🧛🧜🧝🧞',
  ),
)

/** The sign in the chosen tone. A mark for "as a picture" at its end would part the two. */
export function withSkinTone(emoji: string, tone: SkinTone): string {
  const plain = emoji.replace(/\uFE0F$/, '')
  const { modifier } = SKIN_TONES.find(({ id }) => id === tone) ?? SKIN_TONES[0]
  return modifier && SKIN_TONE_EMOJIS.has(plain) ? plain + modifier : emoji
}

export const skinTone = deviceRecord<SkinTone>({
  key: 'orvane-emoji-skin-tone',
  read: (stored) =>
    readOneOf(
      stored,
      SKIN_TONES.map(({ id }) => id),
      'default',
    ),
})

const mostRecent = 14

/** Shared with the editor's own choice of emojis. */
export const recentEmojis = deviceRecord<string[]>({
  key: 'orvane-recent-emojis',
  read: (stored) => readList(stored).filter((emoji): emoji is string => typeof emoji === 'string'),
})

export const rememberEmoji = (emoji: string): void =>
  recentEmojis.set(withFirst(recentEmojis.get(), emoji, mostRecent))

/** What has a keyword that begins with the text, then what has one that holds it; each in its own order. */
export function rankKeywordMatches(
  query: string,
  items: readonly string[],
  keywords: ReadonlyMap<string, readonly string[]>,
): string[] {
  const sought = query.trim().toLowerCase()
  if (!sought) return []
  const [first, second]: [string[], string[]] = [[], []]
  for (const item of new Set(items)) {
    const words = keywords.get(item)?.map((word) => word.toLowerCase()) ?? []
    if (words.some((word) => word.startsWith(sought))) first.push(item)
    else if (words.some((word) => word.includes(sought))) second.push(item)
  }
  return [...first, ...second]
}
