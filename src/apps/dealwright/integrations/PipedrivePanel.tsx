/*
 * Connects a workspace to Pipedrive, starts an import and shows how it goes. The panel reads the
 * status once and picks its body by `connected`: the token form while there is no connection, the
 * import card after that. The card derives what it draws from that status, with `step` deciding
 * whether an import is running, and keeps just the two optional choices in its own state.
 * Connecting, starting and disconnecting all go through `invokePipedriveSync` inside `write` and
 * name the same two tables as changed.
 */
import { CalendarCheck, Columns3, Handshake, Users } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { AnswerOf } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useCrm } from '../records/crm.ts'
import { SectionFrame } from './cards.tsx'
import { ImportLogRow, ImportOptionRow, ImportStepRow, importSteps } from './importRows.tsx'
import {
  invokePipedriveSync,
  refreshImported,
  statsOf,
  useImportLog,
  usePipedriveStatus,
} from './pipedrive.ts'

/**
 * Taken from the function's own answer type, so a change to that answer shows up here as a type
 * error.
 */
type Status = AnswerOf<'dealwright-pipedrive-sync'>

/** Brings over a company's pipelines, contacts and deals with their history. */
export function PipedrivePanel() {
  const { workspaceId = '' } = useCrm()
  const status = usePipedriveStatus(workspaceId)
  // Until the status has loaded both are undefined, so the header shows the general description
  // and no Disconnect button.
  const { company, connected } = status.data ?? {}
  // Nothing is sent unless the dialog is confirmed; a declined one ends the handler before
  // `write`.
  const disconnect = async () => {
    const isSure = await confirm({
      title: 'Disconnect Pipedrive?',
      description: 'Its token is deleted. What was imported stays.',
      confirmLabel: 'Disconnect',
      destructive: true,
    })
    if (!isSure) return
    await write({
      run: () => invokePipedriveSync('disconnect', { workspaceId }),
      changes: ['dealwright_pipedrive', 'dealwright_integration_connections'],
      success: 'Pipedrive disconnected',
    })
  }
  // `QueryView` hands over the status once it is there, so `ImportCard` gets a loaded one and
  // needn't deal with a missing answer. When `connected` changes, one body is unmounted for the
  // other and its local state, such as a typed token, goes with it.
  return (
    <SectionFrame
      title="Pipedrive"
      description={
        company
          ? `Connected with ${company}`
          : 'Brings over pipelines, contacts and deals with their history.'
      }
      actions={
        connected && (
          <Button size="sm" variant="outline" onClick={disconnect}>
            Disconnect
          </Button>
        )
      }
    >
      <QueryView query={status} failure="The import’s state could not be loaded.">
        {(found) => (found.connected ? <ImportCard status={found} /> : <ConnectForm />)}
      </QueryView>
    </SectionFrame>
  )
}

function ConnectForm() {
  const { workspaceId = '' } = useCrm()
  const [token, setToken] = useState('')
  const connect = async () => {
    // A blank token, or one of spaces alone, ends here without a request. The key of the returned
    // object is the name of the field it concerns, so it has to stay equal to the `name` of the
    // `Field` below.
    if (!token.trim()) return { token: 'Enter the token.' }
    await write({
      run: () => invokePipedriveSync('connect', { workspaceId, token }),
      changes: ['dealwright_pipedrive', 'dealwright_integration_connections'],
      // The company's name comes from the answer to this very call, so the message doesn't wait
      // for the status to be read again.
      success: ({ company }) => `Connected with ${company}`,
    })
  }
  return (
    <Card>
      <Form onSubmit={connect}>
        <Field
          label="API token"
          name="token"
          help="In Pipedrive, open Personal preferences, then API. It sees what you see there, so an admin’s brings everything."
        >
          <Input
            type="password"
            autoComplete="off"
            className="font-mono"
            value={token}
            onValueChange={setToken}
          />
        </Field>
        <Button type="submit" className="self-start">
          Connect
        </Button>
      </Form>
    </Card>
  )
}

/**
 * Shows one of three situations. Before a first import there are just the options; during one the
 * steps take their place; after one both are visible, the steps as a record and the options for
 * another round. The error notice and the latest records depend on neither `step` nor
 * `finished_at`.
 */
function ImportCard({ status }: { status: Status }) {
  const { workspaceId = '' } = useCrm()
  // Both choices begin as on and live in this component alone: they aren't read back from the
  // status, so mounting the card anew turns them on again.
  const [contacts, setContacts] = useState(true)
  const [activities, setActivities] = useState(true)
  const { step, error, finished_at } = status
  // A step that is set means an import is under way. `finished_at` can't tell that by itself,
  // which is why the "Done" line below asks for both a finish time and no running step.
  const isRunning = Boolean(step)
  const stats = statsOf(status)
  // The log is told whether an import runs, as `isRunning` is passed along with the workspace.
  const log = useImportLog(workspaceId, isRunning)
  // Holds the value of the previous effect run. Starting it with the current value keeps a card
  // that opens on an idle or finished import from taking that for an ending.
  const wasRunning = useRef(isRunning)
  useEffect(() => {
    // Acts just on the change from running to idle, when imported records can have appeared
    // elsewhere in the app. The ref must be updated after this test, since updating it first would
    // make both values equal and the refresh would never happen.
    if (wasRunning.current && !isRunning) void refreshImported()
    wasRunning.current = isRunning
  }, [isRunning])

  // Serves "Import", "Import again" and "Continue" alike: the request is the same for each, and
  // nothing in it says where an earlier run stopped.
  const start = () =>
    write({
      // Just the two optional parts are sent. Pipelines and deals have forced rows below and
      // therefore no option here.
      run: () => invokePipedriveSync('start', { workspaceId, options: { contacts, activities } }),
      changes: ['dealwright_pipedrive', 'dealwright_integration_connections'],
    })
  // Position that the step rows compare themselves with. At `deals` it is 3, so rows 0 to 2 are
  // done, row 3 is current and row 4 is waiting. Without a step it is 5, one past the last row,
  // which marks all five as done.
  const current = step ? importSteps.findIndex(({ key }) => key === step) : importSteps.length
  return (
    <>
      {error && (
        <Notice
          tone="warning"
          title="The import has stopped"
          actions={
            <Button size="sm" onClick={start}>
              Continue
            </Button>
          }
        >
          {error} What came over so far stays, and nothing comes twice.
        </Notice>
      )}
      {(isRunning || finished_at) && (
        <Card>
          <ol className="flex flex-col gap-0.5">
            {importSteps.map(({ key }) => (
              <ImportStepRow key={key} stepKey={key} currentIndex={current} status={status} />
            ))}
          </ol>
          {finished_at && !isRunning && (
            <p className="mt-3 text-muted-foreground">
              Done {timeAgo(finished_at, new Date())}
              {stats.errors ? ` · ${stats.errors} records could not be stored, see below` : ''}
            </p>
          )}
        </Card>
      )}
      {!isRunning && (
        <Card className="p-0">
          <div className="divide-y">
            <ImportOptionRow
              icon={Columns3}
              label="Pipelines and stages"
              description="Those with the same name here are used"
              checked
              forced
            />
            <ImportOptionRow
              icon={Users}
              label="Contacts"
              description="People who are here already, by their e-mail address, are completed"
              count={stats.contacts_processed}
              checked={contacts}
              onChange={setContacts}
            />
            <ImportOptionRow
              icon={Handshake}
              label="Deals"
              description="Open, won and lost, each in its own currency and with its dates. Whose owner isn’t a member here yet belongs to nobody until you import again"
              count={stats.deals_processed}
              checked
              forced
            />
            <ImportOptionRow
              icon={CalendarCheck}
              label="Activities and notes"
              description="What was done about the deals"
              count={stats.activities_processed}
              checked={activities}
              onChange={setActivities}
            />
          </div>
          <div className="flex items-center gap-3 border-t px-4 py-3">
            <Button onClick={start}>{finished_at ? 'Import again' : 'Import'}</Button>
            <p className="text-muted-foreground text-xs">
              {finished_at
                ? 'Brings what is new there. What you changed here stays. Deals of people who weren’t members yet get their owner.'
                : 'Nobody gets mail about it, and no rules or webhooks run.'}
            </p>
          </div>
        </Card>
      )}
      {Boolean(log.data?.length) && (
        <Card className="p-0">
          <h3 className="border-b px-4 py-2.5 font-medium">Latest records</h3>
          <ul className="max-h-80 overflow-y-auto py-1">
            {log.data?.map((row) => (
              <ImportLogRow key={row.id} log={row} />
            ))}
          </ul>
        </Card>
      )}
    </>
  )
}
