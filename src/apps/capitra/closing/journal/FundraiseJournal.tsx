/*
 * Shows the journal of the raise as a timeline of cards, of which at most one is open. The rows
 * come from useEntryEditor, are sorted by day and pass to a head and a body for each card. The
 * head gives a preview while its card is closed and drops it once the card opens, because the body
 * then shows the same in full. Which card is open is known only to the page component, which tells
 * each head by isOpen.
 */
import { Circle, Flag, Lock } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import {
  JOURNAL_ENERGY,
  JOURNAL_MOODS,
  JOURNAL_TAGS,
  type JournalEntry,
  journal,
} from './journal.ts'

/** The founder's own diary of the raise, the newest day first. */
export default function FundraiseJournal() {
  // The editor brings the rows and also the commands, menus and dialog that change them. The
  // dialog is rendered outside QueryView, so it doesn't depend on whether that shows the list, the
  // empty state or something else.
  const { rows, query, add, menuOf, emptyState, dialog } = useEntryEditor(journal)
  // The id of the open entry, or undefined when all are closed. One id instead of a flag for each
  // card means that opening a second entry closes the first. An id also stays right when a new
  // entry shifts the positions.
  const [open, setOpen] = useState<string>()
  // The copy keeps sort from reordering the editor's own rows, and the memo saves sorting again
  // each time a card opens or closes.
  const inOrder = useMemo(() => [...rows].sort((a, b) => (a.date < b.date ? 1 : -1)), [rows])
  return (
    <>
      <QueryView query={query} empty={emptyState()}>
        {() => (
          <>
            <div className="flex items-center justify-between gap-3">
              <p className="flex items-center gap-2 text-muted-foreground">
                <Lock aria-hidden className="size-4" />
                Only you can read this.
              </p>
              {add.available && <CommandButton command={add} variant="default" />}
            </div>
            <ol className="ml-3 flex flex-col gap-3 border-l pl-6">
              {inOrder.map((entry) => {
                // Follows the isMilestone flag, as do the green marker and border. The tag named
                // milestone is a separate thing and changes none of these.
                const Icon = entry.isMilestone ? Flag : Circle
                return (
                  <li key={entry.id} className="relative">
                    <span
                      className={cn(
                        'absolute top-4 -left-6 flex size-6 -translate-x-1/2 items-center justify-center rounded-full border bg-card text-muted-foreground',
                        entry.isMilestone && 'border-success bg-success text-white',
                      )}
                    >
                      <Icon aria-hidden className="size-3" />
                    </span>
                    <Card className={cn('py-2', entry.isMilestone && 'border-success/50')}>
                      <Collapsible
                        title={<EntryHead entry={entry} isOpen={entry.id === open} />}
                        actions={<span className="self-center">{menuOf(entry)}</span>}
                        open={entry.id === open}
                        onOpenChange={(isOpen) => setOpen(isOpen ? entry.id : undefined)}
                      >
                        <EntryBody entry={entry} />
                      </Collapsible>
                    </Card>
                  </li>
                )
              })}
            </ol>
          </>
        )}
      </QueryView>
      {dialog}
    </>
  )
}

/**
 * The closed card previews the content up to its first line break and the first two tags: of four
 * tags, two appear here and all four in EntryBody. In a narrow view the tags are hidden, which
 * leaves the room to the title.
 */
function EntryHead({ entry, isOpen }: { entry: JournalEntry; isOpen: boolean }) {
  const { day } = useNotation()
  const { title, date, mood, energy, content, tags } = entry
  // Energy and mood are stored as plain text, so a lookup can find nothing. The energy icon is
  // then left out, and the ?. on the mood leaves its place empty where reading a label would
  // otherwise throw.
  const energyLook = JOURNAL_ENERGY[energy]
  return (
    <span className="flex min-w-0 flex-1 items-center gap-3">
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2 font-normal text-muted-foreground text-xs">
          {day(date)}
          <span title={JOURNAL_MOODS[mood]?.label}>{JOURNAL_MOODS[mood]?.emoji}</span>
          {energyLook && (
            <energyLook.icon
              aria-label={`${energyLook.label} energy`}
              className={cn('size-3.5', energyLook.color)}
            />
          )}
        </span>
        <span className="block truncate font-semibold">{title}</span>
        {!isOpen && content && (
          <span className="block truncate font-normal text-muted-foreground">
            {content.split('\n')[0]}
          </span>
        )}
      </span>
      {!isOpen && (
        <span className="@max-2xl/view:hidden flex gap-1">
          {tags?.slice(0, 2).map((tag) => (
            <LookBadge key={tag} look={lookOf(JOURNAL_TAGS, tag)} />
          ))}
        </span>
      )}
    </span>
  )
}

/**
 * Shows in full what the head shortens. Content keeps its line breaks through whitespace-pre-line,
 * and content, tags and mentions may each be missing, in which case their place stays empty.
 */
function EntryBody({
  entry: { content, tags, investorMentions, mood, energy },
}: {
  entry: JournalEntry
}) {
  // Looked up again here because the body spells out the words: the head has only the emoji and
  // icon, with the label in a title or aria-label. An unknown mood or energy is left out.
  const feeling = JOURNAL_MOODS[mood]
  const energyLook = JOURNAL_ENERGY[energy]
  return (
    <div className="flex flex-col gap-3">
      {content && <p className="whitespace-pre-line">{content}</p>}
      <p className="flex flex-wrap items-center gap-1.5">
        {tags?.map((tag) => (
          <LookBadge key={tag} look={lookOf(JOURNAL_TAGS, tag)} />
        ))}
        {investorMentions?.map((name) => (
          <Badge key={name}>@{name}</Badge>
        ))}
        <span className="ml-auto flex items-center gap-3 text-muted-foreground text-xs">
          {feeling && `${feeling.emoji} ${feeling.label}`}
          {energyLook && (
            <span className="flex items-center gap-1">
              <energyLook.icon aria-hidden className={cn('size-3.5', energyLook.color)} />
              {energyLook.label} energy
            </span>
          )}
        </span>
      </p>
    </div>
  )
}
