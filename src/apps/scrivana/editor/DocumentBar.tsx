import { ChevronLeft } from 'lucide-react'
import { type ReactNode, useSyncExternalStore } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { TextKeeper } from '#core/richText/keeping/keepText.ts'
import { UnsavedNote } from '#core/richText/keeping/UnsavedNote.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { useTitle } from './useTitle.ts'

interface DocumentBarProps {
  title: ReturnType<typeof useTitle>
  keeper: TextKeeper
  canEdit: boolean
  /** Then its name and the way back stand above. */
  isOfRecord: boolean
  onSave: () => Promise<void>
  /** Who else is here, and what can be done with the document. */
  children: ReactNode
}

/** The document's name, and whether it is stored. */
export function DocumentBar({
  title,
  keeper,
  canEdit,
  isOfRecord,
  onSave,
  children,
}: DocumentBarProps) {
  const { open } = useFrame()
  return (
    <div className="flex h-11 shrink-0 items-center gap-2 border-b px-2 print:hidden">
      {!isOfRecord && (
        <>
          <IconButton
            icon={ChevronLeft}
            size="icon-sm"
            label="All documents"
            onClick={() => open('documents')}
          />
          <input
            value={title.title}
            readOnly={!canEdit}
            aria-label="Document title"
            dir="auto"
            placeholder="Untitled Document"
            onFocus={(event) => title.title === 'Untitled Document' && event.target.select()}
            onChange={(event) => title.change(event.target.value)}
            className="field-sizing-content h-7 min-w-24 max-w-full truncate rounded-md bg-transparent px-1.5 font-medium hover:bg-accent focus:bg-field"
          />
        </>
      )}
      <SaveStatus title={title} keeper={keeper} onSave={onSave} />
      <span className="flex-1" />
      {children}
    </div>
  )
}

function SaveStatus({
  title,
  keeper,
  onSave,
}: Pick<DocumentBarProps, 'title' | 'keeper' | 'onSave'>) {
  const { status } = useSyncExternalStore(keeper.subscribe, keeper.state)
  if (status === 'failed' || title.status === 'failed') {
    return <UnsavedNote keeper={keeper} label="Failed to save. Try again" onSave={onSave} />
  }
  return (
    <span role="status" className="shrink-0 text-muted-foreground text-xs">
      {status === 'saved' && title.status === 'saved' ? 'Saved' : 'Saving…'}
    </span>
  )
}
