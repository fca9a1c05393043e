import { History } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { HistoryEntryCard } from './HistoryEntryCard.tsx'
import type { CheckHistoryEntry } from './useCheckHistory.ts'

interface HistorySheetProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  history: readonly CheckHistoryEntry[]
  onSelectEntry: (entry: CheckHistoryEntry) => void
  onToggleFavorite: (id: string) => void
  onRemoveEntry: (id: string) => void
  onClearHistory: () => void
}

export function HistorySheet({
  open,
  onOpenChange,
  history,
  onSelectEntry,
  onToggleFavorite,
  onRemoveEntry,
  onClearHistory,
}: HistorySheetProps) {
  const groups = [
    { label: 'Favorites', entries: history.filter(({ isFavorite }) => isFavorite) },
    { label: 'Recent', entries: history.filter(({ isFavorite }) => !isFavorite) },
  ].filter(({ entries }) => entries.length > 0)
  return (
    <Sheet open={open} onOpenChange={onOpenChange} title="History">
      <DialogBody className="pb-5">
        {groups.length === 0 && (
          <EmptyState
            icon={History}
            title="No history yet"
            description="Your analyzed texts will appear here"
          />
        )}
        {groups.map(({ label, entries }, i) => (
          <section key={label}>
            <div className="mb-1.5 flex h-7 items-center justify-between">
              <h3 className="font-medium text-muted-foreground text-xs">{label}</h3>
              {i === 0 && (
                <Button size="sm" variant="ghost" onClick={onClearHistory}>
                  Clear all
                </Button>
              )}
            </div>
            <ul className="flex flex-col gap-1.5">
              {entries.map((entry) => (
                <HistoryEntryCard
                  key={entry.id}
                  entry={entry}
                  onSelect={() => {
                    onSelectEntry(entry)
                    onOpenChange(false)
                  }}
                  onToggleFavorite={() => onToggleFavorite(entry.id)}
                  onRemove={() => onRemoveEntry(entry.id)}
                />
              ))}
            </ul>
          </section>
        ))}
      </DialogBody>
    </Sheet>
  )
}
