import { useQuery } from '@tanstack/react-query'
import { Link2, Link2Off } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeExactMoment } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { auditActionLabel } from '#lib/signing/auditActions.ts'
import { actorOf, type EntryState, placeOf } from '#lib/signing/auditLog.ts'
import { AgreementPicker } from '../parts/AgreementPicker.tsx'
import { custodyQuery, findingOf } from '../records/auditLog.ts'
import type { SigningDocument } from '../records/documents.ts'
import { auditActionStyle } from './auditActionStyles.ts'

const notes: Partial<Record<EntryState, string>> = {
  removed: 'A retention rule has removed the personal details.',
  changed: 'This doesn’t match its hash, or an event before it is missing.',
  deleted: 'This event was deleted. What stands here is what its seal says.',
}
const isBad = (state: EntryState | undefined) => state === 'changed' || state === 'deleted'

/** One agreement from its first draft on, each step tied to the one before by its hash. */
export default function AuditChainOfCustody({ documents }: { documents: SigningDocument[] }) {
  const [chosen, setChosen] = useState<string>()
  const documentId = chosen ?? documents[0]?.id
  if (!documentId) {
    return (
      <EmptyHint
        icon={Link2}
        title="No agreements yet"
        hint="Each one keeps a history that nobody can quietly change."
      />
    )
  }
  return (
    <div className="flex max-w-4xl flex-col gap-4">
      <AgreementPicker
        agreements={documents}
        value={documentId}
        onValueChange={setChosen}
        className="max-w-md"
      />
      <Custody key={documentId} documentId={documentId} />
    </div>
  )
}

function Custody({ documentId }: { documentId: string }) {
  const { currentWorkspace } = useWorkspace()
  const query = useQuery(custodyQuery(currentWorkspace?.id ?? '', documentId))
  return (
    <QueryView query={query} isEmpty={() => false} failure="The history could not be loaded.">
      {({ entries, states }) => {
        const isBroken = [...states.values()].some(isBad)
        return (
          <>
            <Notice tone={isBroken ? 'destructive' : 'success'}>{findingOf(states)}</Notice>
            <ol>
              {entries.map((entry, i) => {
                const { icon: ActionIcon, ink } = auditActionStyle(entry.action)
                const note = notes[states.get(entry.id) ?? 'intact']
                const ChainIcon = isBad(states.get(entry.id)) ? Link2Off : Link2
                const details = [
                  actorOf(entry),
                  writeExactMoment(entry.at),
                  entry.ip_address,
                  placeOf(entry.geolocation),
                ]
                return (
                  <li key={entry.id} className="relative flex gap-4 pb-5">
                    {i < entries.length - 1 && (
                      <span aria-hidden className="absolute top-8 bottom-0 left-4 w-px bg-border" />
                    )}
                    <span className="grid size-8 shrink-0 place-items-center rounded-full border bg-card">
                      <ActionIcon aria-hidden className={cn('size-4', ink)} />
                    </span>
                    <div className="min-w-0 flex-1">
                      <p className={cn('font-medium', ink)}>{auditActionLabel(entry.action)}</p>
                      <p className="text-muted-foreground">{details.filter(Boolean).join(' · ')}</p>
                      <p
                        title={entry.event_hash}
                        className="flex items-center gap-1.5 truncate font-mono text-muted-foreground text-xs"
                      >
                        <ChainIcon aria-hidden className="size-3 shrink-0" />
                        <span className="truncate">{entry.event_hash}</span>
                      </p>
                      {note && <p className="text-destructive text-xs">{note}</p>}
                    </div>
                  </li>
                )
              })}
            </ol>
          </>
        )
      }}
    </QueryView>
  )
}
