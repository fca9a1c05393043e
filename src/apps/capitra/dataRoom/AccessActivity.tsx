/*
 * Shows how investors use the data room: their requests for access, the five most active readers
 * and the latest visits. Visits and requests carry only ids, so each is first joined with its
 * document and investor, and entries where either is missing are dropped. Requests can be granted
 * or refused from the list, and granting one offers a letter to the investor. The readers are
 * grouped from the joined visits, so both lists rest on the same entries.
 */
import { Check, Download, Eye, FolderLock, X } from 'lucide-react'
import { useMemo } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { useDesk } from '../frame/desk.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { decideRequest, type RoomRequest, useRoom } from './room.ts'

/**
 * Caps the rows under Recent Activity only. The readers are counted over the whole log before this
 * cut.
 */
const most = 100

/** Who reads what, and who asks for more. */
export default function AccessActivity() {
  const { investorOf, setSelectedInvestorId, canEdit } = useFundraiseState()
  const { documents, visits, requests, query } = useRoom()
  const { shortMoment } = useNotation()
  const { ask } = useDesk()
  const colleagues = useColleagues()
  // Joining and grouping walk over all visits, so they are memoised and run again only when
  // documents, visits or the investor lookup change.
  const { log, readers } = useMemo(() => {
    // An index by id, so that each visit finds its document with one lookup instead of a search
    // through the list.
    const byId = new Map(documents.map((document) => [document.id, document]))
    const log = visits.flatMap((visit) => {
      // A visit stays only if both sides are found; one to a document no longer in the list
      // disappears from the log and from the readers' counts.
      const [document, investor] = [byId.get(visit.docId), investorOf(visit.investorId)]
      return document && investor ? [{ ...visit, document, investor }] : []
    })
    // Map.groupBy tells object keys apart by identity, so this relies on `investorOf` returning
    // the same object for the same id; a fresh copy per call would split one reader into many.
    // Groups with 7, 3 and 9 visits come out as 9, 7, 3.
    const readers = [...Map.groupBy(log, ({ investor }) => investor)]
      .sort(([, a], [, b]) => b.length - a.length)
      .slice(0, 5)
    return { log, readers }
  }, [documents, visits, investorOf])
  // A request is listed only while its document still opens on request. Once the document gets
  // another kind of access, its requests leave the panel, whether decided or not.
  const asked = requests.flatMap((request) => {
    const investor = investorOf(request.investor_id)
    const document = documents.find(({ id }) => id === request.document_id)
    return investor && document?.access === 'request' ? [{ ...request, investor, document }] : []
  })
  const isOpen = ({ status }: RoomRequest) => status === 'pending'
  // The decision is awaited before the message appears, so a failed one never announces access.
  // The rejection passes on to the caller, and the button's empty catch ends it there.
  const letIn = async ({ id, investor, document }: (typeof asked)[number]) => {
    await decideRequest(id, 'granted')
    const [first] = investor.name.split(' ')
    toast.success(`${investor.name} may read “${document.name}”`, {
      description: 'They see it in the data room, and get no letter by themselves.',
      action: {
        label: `Write to ${first}`,
        // Opens a letter with subject and text filled in. `{{link}}` has no dollar sign, so the
        // template string leaves it in the body as it stands. The greeting uses the part of the
        // name before its first space, or the whole name if it has none.
        onClick: () =>
          ask({
            kind: 'letter',
            investorIds: [investor.id],
            subject: document.name,
            body: `Hi ${first},\n\n“${document.name}” is open to you now: {{link}}`,
          }),
      },
    })
  }
  // An undecided request has null here and matches no colleague, so no name is shown; the same
  // happens for an id that is not among the colleagues.
  const nameOf = (id: string | null) => colleagues.find(({ userId }) => userId === id)?.name
  // `isEmpty` always says no because emptiness is handled inside: requests can be waiting while
  // nothing has been opened yet, and they must still be shown.
  return (
    <QueryView query={query} failure="The data room could not be loaded." isEmpty={() => false}>
      {() => (
        <>
          {asked.length > 0 && (
            <Panel title="Asked for access">
              <ul className="flex flex-col gap-2">
                {[...asked.filter(isOpen), ...asked.filter((one) => !isOpen(one))].map((one) => {
                  // Pending requests come first and decided ones after them, each group in its
                  // given order. A pending one offers both buttons, a granted one only "Close
                  // again" and a refused one only "Let in", so a decision can be reversed later.
                  const { id, investor, document, status, decided_by: by } = one
                  return (
                    <li key={id} className="flex flex-wrap items-center gap-3">
                      <span className="min-w-0 flex-1">
                        <span className="font-medium">{investor.name}</span>{' '}
                        {status === 'pending' && <>would like to read “{document.name}”</>}
                        {status === 'granted' && <>may read “{document.name}”</>}
                        {status === 'refused' && <>may not read “{document.name}”</>}
                        {nameOf(by) && (
                          <span className="text-muted-foreground"> · {nameOf(by)}</span>
                        )}
                      </span>
                      {canEdit && status !== 'granted' && (
                        <Button
                          size="sm"
                          variant="outline"
                          onClick={() => void letIn(one).catch(() => {})}
                        >
                          <Check aria-hidden /> Let in
                        </Button>
                      )}
                      {canEdit && status !== 'refused' && (
                        <Button
                          size="sm"
                          variant="outline"
                          onClick={() => void decideRequest(id, 'refused')}
                        >
                          <X aria-hidden /> {isOpen(one) ? 'Refuse' : 'Close again'}
                        </Button>
                      )}
                    </li>
                  )
                })}
              </ul>
            </Panel>
          )}
          {log.length === 0 ? (
            <EmptyState
              icon={FolderLock}
              title="Nobody has opened anything yet"
              description="Give investors a link under Investor Portal, and you see here what they read."
              className="m-auto"
            />
          ) : (
            <>
              <section className="flex flex-col gap-2">
                <h2 className="font-medium">Most Active Investors</h2>
                <ul className="grid grid-cols-[repeat(auto-fill,minmax(12rem,1fr))] gap-3">
                  {readers.map(([investor, list]) => (
                    <li key={investor.id}>
                      <Card interactive className="relative flex items-center gap-3 p-3">
                        <Avatar name={investor.name} />
                        <div className="min-w-0">
                          <button
                            type="button"
                            className="block max-w-full truncate font-medium after:absolute after:inset-0"
                            onClick={() => setSelectedInvestorId(investor.id)}
                          >
                            {investor.name}
                          </button>
                          <p className="text-muted-foreground text-xs">
                            {plural(list.length, 'action')}
                          </p>
                        </div>
                      </Card>
                    </li>
                  ))}
                </ul>
              </section>
              <Panel title="Recent Activity">
                <ul className="flex flex-col gap-2.5">
                  {log
                    .slice(0, most)
                    .map(({ id, action, investor, document, timestamp, version }) => {
                      // There are two looks only: an action other than "viewed" is shown as a
                      // download.
                      const isView = action === 'viewed'
                      const Icon = isView ? Eye : Download
                      // The version is the one recorded with the visit, not the document's present
                      // one: a visit to version 2 of a document now at 3 reads v2. While the
                      // document is still at its first version the mark is left out, as there is
                      // nothing to tell apart.
                      return (
                        <li key={id} className="flex items-center gap-3">
                          <span
                            className={cn(
                              'flex size-7 shrink-0 items-center justify-center rounded-md',
                              isView
                                ? 'bg-primary-tint text-primary'
                                : 'bg-success-tint text-success',
                            )}
                          >
                            <Icon aria-hidden className="size-3.5" />
                          </span>
                          <div className="min-w-0 flex-1">
                            <p>
                              {investor.name} {isView ? 'viewed' : 'downloaded'} {document.name}
                              {document.version > 1 && version && (
                                <span className="text-muted-foreground"> v{version}</span>
                              )}
                            </p>
                            <p className="text-muted-foreground text-xs">{investor.firm}</p>
                          </div>
                          <time
                            dateTime={timestamp}
                            className="shrink-0 text-muted-foreground text-xs tabular-nums"
                          >
                            {shortMoment(timestamp)}
                          </time>
                        </li>
                      )
                    })}
                </ul>
              </Panel>
            </>
          )}
        </>
      )}
    </QueryView>
  )
}
