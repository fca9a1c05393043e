/*
 * Draws a scrolling grid of emojis to choose from, with a row of skin tones beneath it. The groups
 * come from one query and are flattened into lookups by plain emoji. A blank query shows the
 * recent emojis and then the groups; otherwise there is a single section of matches. A click on a
 * cell goes through one function that remembers the emoji and then hands it to the caller. The
 * tone lives in a device record, so picking another one redraws the toned sections.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { cn } from '#core/ui/cn.ts'
import { readEmojiGroups } from './catalogue.ts'
import {
  rankKeywordMatches,
  recentEmojis,
  rememberEmoji,
  SKIN_TONES,
  skinTone,
  withSkinTone,
} from './emojiChoice.ts'
import { moveInGrid } from './gridKeys.ts'
import { EmojiButton } from './iconCells.tsx'

/** One sign of any kind: an emoji that isn't in the list can be typed or pasted. */
const typedEmoji = (text: string) =>
  /^\p{Extended_Pictographic}/u.test(text)
    ? [...new Intl.Segmenter().segment(text)][0]?.segment
    : undefined

/**
 * The list doesn't go stale, so opening the tab again takes it from the cache while it is there.
 */
const useEmojiGroups = () =>
  useQuery({ queryKey: ['emoji-groups'], queryFn: readEmojiGroups, staleTime: Infinity })

interface EmojiTabProps {
  icon: string | null
  query: string
  onChoose: (emoji: string) => void
}

export function EmojiTab({ icon, query, onChoose }: EmojiTabProps) {
  const { data: groups = [], isError } = useEmojiGroups()
  const recent = useDeviceRecord(recentEmojis)
  const tone = useDeviceRecord(skinTone)
  // Each emoji is a tuple: the sign, its name, then further words. The rest pattern for the
  // keywords starts at the name, so a search matches that too.
  const { names, keywords, all } = useMemo(() => {
    const emojis = groups.flatMap((group) => group.emojis)
    return {
      names: new Map(emojis.map(([emoji, name]) => [emoji, name])),
      keywords: new Map(emojis.map(([emoji, ...words]) => [emoji, words])),
      all: emojis.map(([emoji]) => emoji),
    }
  }, [groups])

  // Takes the emoji as it was shown, tone included. That is why the recent ones are drawn without
  // applying a tone again.
  const choose = (emoji: string) => {
    rememberEmoji(emoji)
    onChoose(emoji)
  }
  // Sections out of view are skipped by the browser, which reckons with 20rem for one until it has
  // been laid out once.
  const section = (title: string, emojis: readonly string[], hasTone = true) => (
    <section
      key={title}
      aria-label={title}
      className="[contain-intrinsic-size:auto_20rem] [content-visibility:auto]"
    >
      <h3 className="px-1 py-1 text-muted-foreground text-xs">{title}</h3>
      <div className="grid grid-cols-[repeat(auto-fill,1.75rem)] justify-between gap-0.5 px-0.5 pb-1">
        {emojis.map((emoji) => {
          // The key and the name go by the plain emoji, while the selection compares the toned
          // one, since that is what a choice stores.
          const shown = hasTone ? withSkinTone(emoji, tone) : emoji
          return (
            <EmojiButton
              key={emoji}
              emoji={shown}
              name={names.get(emoji)}
              isSelected={icon === shown}
              onClick={() => choose(shown)}
            />
          )
        })}
      </div>
    </section>
  )
  // A query that begins with an emoji offers just that sign, untoned, and skips the keyword
  // search. Of a thumbs-up followed by "ok", the thumbs-up is left, as a whole grapheme even when
  // it has several code points.
  const own = typedEmoji(query.trim())
  const found = own ? [own] : rankKeywordMatches(query, all, keywords)
  const isSearch = query.trim() !== ''
  return (
    <div className="flex flex-col gap-1">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it. */}
      <div onKeyDown={moveInGrid} className="h-64 overflow-y-auto">
        {isSearch ? (
          found.length > 0 ? (
            section('Found', found, !own)
          ) : (
            <p className="py-8 text-center text-muted-foreground">
              Nothing found. Paste any emoji.
            </p>
          )
        ) : (
          <>
            {recent.length > 0 && section('Recent', recent, false)}
            {groups.map(({ name, emojis }) =>
              section(
                name,
                emojis.map(([emoji]) => emoji),
              ),
            )}
            {isError && (
              <p className="py-8 text-center text-muted-foreground">
                The emojis can’t be loaded now. Paste any emoji above.
              </p>
            )}
          </>
        )}
      </div>
      <fieldset aria-label="Skin tone" className="flex items-center gap-0.5 border-t pt-1.5">
        {SKIN_TONES.map(({ id, modifier }) => (
          <button
            key={id}
            type="button"
            aria-label={`Skin tone ${id}`}
            aria-pressed={id === tone}
            onClick={() => skinTone.set(id)}
            className={cn(
              'grid size-7 place-items-center rounded-md hover:bg-accent',
              id === tone && 'bg-accent ring-1 ring-ring',
            )}
          >
            {`\u{1F44B}${modifier}`}
          </button>
        ))}
      </fieldset>
    </div>
  )
}
