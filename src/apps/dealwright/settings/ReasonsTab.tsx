/*
 * Shows the preset reasons for won and lost deals as two lists of chips, each with a field to add
 * another. One component serves both: the key it is given picks the texts and look from a table
 * and also names the entries to load. Reasons are plain strings without an id, so a chip is told
 * from its double by its place in the list.
 */
import { Plus, ThumbsDown, ThumbsUp, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { useEntries } from './useEntries.ts'

/**
 * The keys are handed to useEntries as they are, so they have to match the names of the stored
 * lists and can't be renamed here alone.
 */
const lists = {
  winReasons: {
    title: 'Win Reasons',
    description: 'Preset reasons shown when marking a deal as won',
    empty: 'No win reasons configured',
    placeholder: 'e.g. Better pricing, Strong relationship...',
    look: 'bg-success-tint text-success',
    icon: ThumbsUp,
  },
  lossReasons: {
    title: 'Loss Reasons',
    description: 'Preset reasons shown when marking a deal as lost',
    empty: 'No loss reasons configured',
    placeholder: 'e.g. Price too high, Went with competitor...',
    look: 'bg-destructive-tint text-destructive',
    icon: ThumbsDown,
  },
} as const

export default function ReasonsTab() {
  return (
    <>
      <Reasons list="winReasons" />
      <Reasons list="lossReasons" />
    </>
  )
}

function Reasons({ list }: { list: keyof typeof lists }) {
  const { title, description, empty, placeholder, look, icon: Icon } = lists[list]
  // Removal passes the place along with the text, because the same reason may be there twice and
  // the text alone wouldn't tell which one is meant.
  const { entries, save, remove } = useEntries(list)
  const [typed, setTyped] = useState('')
  // Trimmed once for the button, the check and the save, so spaces alone can't be added.
  const reason = typed.trim()
  return (
    <SettingsSection title={title} description={description}>
      {entries.length === 0 && <p className="text-muted-foreground">{empty}</p>}
      <ul className="flex flex-wrap gap-2">
        {entries.map((each, place) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: a reason may stand there twice.
            key={`${each} ${place}`}
            className={cn(
              'flex animate-pop items-center gap-1.5 rounded-full py-0.5 pr-1 pl-2.5',
              look,
            )}
          >
            <Icon aria-hidden className="size-3" />
            {each}
            <button
              type="button"
              aria-label={`Remove ${each}`}
              onClick={() => remove(each, place)}
              className="finger-room rounded-full p-0.5 hover:bg-foreground/10"
            >
              <X aria-hidden className="size-3" />
            </button>
          </li>
        ))}
      </ul>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          // Keeps the browser from sending the form itself and loading the page anew.
          event.preventDefault()
          if (!reason) return
          // Emptied before the save has ended, so the next reason can be typed at once. If saving
          // "Price" fails, it returns to a field still empty; a "Timing" typed since stays.
          setTyped('')
          // What could not be stored needn't be typed again.
          save(undefined, reason).catch(() => setTyped((since) => since || reason))
        }}
      >
        <Input
          aria-label={`Another of the ${title.toLowerCase()}`}
          placeholder={placeholder}
          value={typed}
          onValueChange={setTyped}
        />
        <Button type="submit" variant="outline" disabled={!reason}>
          <Plus aria-hidden />
          Add
        </Button>
      </form>
    </SettingsSection>
  )
}
