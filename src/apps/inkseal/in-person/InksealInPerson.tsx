import { Smartphone, TabletSmartphone } from 'lucide-react'
import { useState } from 'react'
import { handDevice, handedDevice } from '#core/session/handedDevice.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Dialog } from '#core/ui/Dialog.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useInksealDocuments } from '../records/documents.ts'
import { useInksealSigners } from '../records/signers.ts'
import InksealMobileSigningFlow from '../signing/InksealMobileSigningFlow.tsx'
import { SignerTable } from './SignerTable.tsx'
import { SigningSession } from './SigningSession.tsx'
import { useInPersonSessions } from './useInPersonSessions.ts'

const looks = {
  active: ['primary', 'Under way'],
  completed: ['success', 'Completed'],
  cancelled: ['neutral', 'Cancelled'],
} as const

/** Signing on one device that goes around the table. */
export default function InksealInPerson() {
  const { currentWorkspace } = useWorkspace()
  const { documents } = useInksealDocuments(currentWorkspace?.id)
  const { sessions, query, createSession, cancelSession } = useInPersonSessions(
    currentWorkspace?.id,
  )
  const [chosen, setChosen] = useState<string | null>(null)
  /** The session in front of this device; others may run on other devices. */
  const [here, setHere] = useState(() => handedDevice()?.id)
  const [showsPhone, setShowsPhone] = useState(false)
  const { signers, isLoading } = useInksealSigners(chosen)
  const toSign = documents.filter(({ status }) =>
    ['draft', 'sent', 'pending', 'in_progress'].includes(status),
  )
  const session = sessions.find(({ id }) => id === here)

  const hand = (id: string) => {
    handDevice({ path: location.pathname, id })
    setHere(id)
  }
  const start = async () => {
    if (!chosen) return
    const { id } = await createSession(chosen)
    hand(id)
    setChosen(null)
  }

  return (
    <div className="mx-auto flex w-full max-w-3xl flex-col gap-8">
      <Card className="flex flex-col gap-4">
        <div className="flex items-start gap-3">
          <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-primary-tint text-primary">
            <TabletSmartphone aria-hidden className="size-5" />
          </span>
          <div className="min-w-0 flex-1">
            <h2 className="font-semibold text-base">Sign at one table</h2>
            <p className="text-muted-foreground">
              Hand this device from signer to signer. Each one reads and signs in turn, and the
              agreement is complete with the last signature.
            </p>
          </div>
          <Button variant="ghost" size="sm" onClick={() => setShowsPhone(true)}>
            <Smartphone aria-hidden /> On a phone
          </Button>
        </div>
        <Combobox
          aria-label="Agreement"
          placeholder="Choose an agreement"
          emptyText="No agreement waits for signatures."
          value={chosen}
          onValueChange={setChosen}
          options={toSign.map(({ id, title }) => ({ value: id, text: title }))}
        />
        {chosen && !isLoading && <SignerTable signers={signers} />}
        <Button className="self-end" disabled={!chosen || signers.length === 0} onClick={start}>
          Start session
        </Button>
      </Card>

      <Section title="Sessions">
        <QueryView
          query={query}
          failure="The sessions could not be loaded."
          empty={
            <EmptyHint
              icon={TabletSmartphone}
              title="No sessions yet"
              hint="Each time a device goes around, it is listed here."
            />
          }
        >
          {() => (
            <ul className="divide-y rounded-lg border bg-card">
              {sessions.map((each) => {
                const [tone, label] = looks[each.status as keyof typeof looks] ?? looks.cancelled
                const signed = each.signers.filter(({ status }) => status === 'signed').length
                return (
                  <li key={each.id} className="flex min-h-12 items-center gap-3 px-4 py-2">
                    <span className="min-w-0 flex-1">
                      <span className="block truncate font-medium">{each.document_title}</span>
                      <span className="text-muted-foreground text-xs">
                        {signed} of {each.signers.length} signed · {writeMoment(each.started_at)}
                      </span>
                    </span>
                    <Badge tone={tone}>{label}</Badge>
                    {each.status === 'active' && (
                      <>
                        <Button variant="ghost" size="sm" onClick={() => cancelSession(each.id)}>
                          Cancel
                        </Button>
                        <Button variant="outline" size="sm" onClick={() => hand(each.id)}>
                          Continue here
                        </Button>
                      </>
                    )}
                  </li>
                )
              })}
            </ul>
          )}
        </QueryView>
      </Section>

      {here && <SigningSession id={here} session={session} onClose={() => setHere(undefined)} />}
      <Dialog
        open={showsPhone}
        onOpenChange={setShowsPhone}
        size="sm"
        title="Signing on a phone"
        description="A sample: nothing here is stored or sent."
      >
        <InksealMobileSigningFlow />
      </Dialog>
    </div>
  )
}
