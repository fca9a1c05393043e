import { FileSignature, PanelLeft, SearchX } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { readBoolean } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import {
  type AgreementState,
  type ListedAgreement,
  useAgreementList,
  useAgreementTotals,
} from '../records/agreements.ts'
import { TagEditor } from '../tags/TagEditor.tsx'
import { AgreementRail } from './AgreementRail.tsx'
import { AgreementTable } from './AgreementTable.tsx'
import { AgreementDetail } from './detail/AgreementDetail.tsx'
import { MoveDialog } from './MoveDialog.tsx'
import { useListChoice } from './useListChoice.ts'

const states: { value: AgreementState | 'all'; label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'waiting', label: 'Waiting' },
  { value: 'mine', label: 'For you' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'draft', label: 'Drafts' },
  { value: 'completed', label: 'Completed' },
  { value: 'closed', label: 'Closed' },
]

/** On a small window the table needs the room, until someone asks for the folders. */
const readRail = (stored: unknown) => readBoolean(stored, innerWidth >= 1200)

/** All agreements of the workspace, and in front of them the one that is open. */
export default function InksealDocuments() {
  const { detail, isNarrow } = useFrame()
  const { currentWorkspace } = useWorkspace()
  const { newAgreement, editFieldsInBatch } = useAgreementPlaces()
  const { choice, filter, choose, openAgreement, closeAgreement } = useListChoice()
  const query = useAgreementList(currentWorkspace?.id, filter)
  const totals = useAgreementTotals(currentWorkspace?.id)
  const [showsRail, setShowsRail] = useStoredValue('inkseal-folders-shown', readRail)
  const [moved, setMoved] = useState<ListedAgreement[]>()
  const [taggedIds, setTaggedIds] = useState<string[]>()
  // Read again with the list, so that the dialog shows what was just added.
  const tagged = query.data?.filter(({ id }) => taggedIds?.includes(id)) ?? []
  const hasChoice = Object.keys(filter).length > 0
  const openId = /^[\da-f-]{36}$/.test(detail) ? detail : undefined

  return (
    <>
      <div inert={openId !== undefined} className="isolate flex h-full min-h-0 flex-col gap-4">
        <div className="flex shrink-0 items-center gap-2">
          {!isNarrow && (
            <IconButton
              icon={PanelLeft}
              label={showsRail ? 'Hide folders' : 'Show folders'}
              aria-pressed={showsRail}
              onClick={() => setShowsRail(!showsRail)}
            />
          )}
          <ListSearch value={choice.q ?? ''} onChange={(q) => choose({ ...choice, q }, true)} />
        </div>
        <Tabs
          label="Which agreements"
          value={choice.state ?? 'all'}
          onValueChange={(state) =>
            choose({ ...choice, state: state === 'all' ? undefined : state })
          }
          tabs={states.map(({ value, label }) => ({
            value,
            label: (
              <>
                {label}
                <span className="font-normal text-muted-foreground text-xs tabular-nums">
                  {writeFigure(totals.data?.[value])}
                </span>
              </>
            ),
          }))}
          className="shrink-0 overflow-x-auto"
        />
        <div className="flex min-h-0 flex-1 gap-5">
          {showsRail && !isNarrow && (
            <AgreementRail choice={choice} totals={totals.data} onChoose={choose} />
          )}
          <div className="flex min-h-0 min-w-0 flex-1 flex-col">
            <AgreementTable
              query={query}
              onOpen={openAgreement}
              onMove={setMoved}
              onTag={(agreements) => setTaggedIds(agreements.map(({ id }) => id))}
              onEditFields={editFieldsInBatch}
              empty={
                hasChoice ? (
                  <EmptyState
                    icon={SearchX}
                    title="No agreements found"
                    description="Search looks at titles, file names and signers. Narrow it with status:, signer:, tag: or type:."
                    actionLabel="Show all"
                    onAction={() => choose({})}
                  />
                ) : (
                  <EmptyState
                    icon={FileSignature}
                    title="No agreements yet"
                    description="Each one shows here with whom it waits for."
                    command={newAgreement}
                  />
                )
              }
            />
          </div>
        </div>
      </div>
      {openId && <AgreementDetail key={openId} id={openId} onClose={closeAgreement} />}
      {moved && <MoveDialog agreements={moved} onClose={() => setMoved(undefined)} />}
      <Dialog
        open={taggedIds !== undefined}
        onOpenChange={() => setTaggedIds(undefined)}
        size="sm"
        title={`Tags of ${plural(tagged.length, 'agreement')}`}
      >
        <DialogBody className="pb-5">
          <TagEditor agreements={tagged} />
        </DialogBody>
      </Dialog>
    </>
  )
}

interface ListSearchProps {
  value: string
  onChange: (text: string) => void
}

/** Typing stays its own; the address follows once it pauses, and leads when it changes by itself. */
function ListSearch({ value, onChange }: ListSearchProps) {
  const [typed, setTyped] = useState(value)
  const [known, setKnown] = useState(value)
  const settled = useSettled(typed)
  if (value !== known) {
    setKnown(value)
    setTyped(value)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what was typed is written
  useEffect(() => {
    if (settled === typed && settled !== known) {
      setKnown(settled)
      onChange(settled)
    }
  }, [settled])
  return (
    <SearchField
      label="Search titles, files and signers"
      value={typed}
      onValueChange={setTyped}
      className="w-full max-w-md"
    />
  )
}
