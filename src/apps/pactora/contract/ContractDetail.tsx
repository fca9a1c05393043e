/*
 * Loads one contract by its id and shows it with a header of commands, a row of tabs and the
 * dialogs the commands open. The tab comes from the address: choosing one, or running a command
 * that leads to one, calls open with a new path, and the matching screen is rendered from
 * contractTabs. Which commands are offered depends on the right to change the contract, its
 * status, and a question to the database about whether an approval is lacking. The dialogs are
 * switched by local state instead and are mounted only while open.
 */
import { useQuery } from '@tanstack/react-query'
import {
  CalendarPlus,
  ChevronLeft,
  CircleDot,
  FileQuestionMark,
  Pencil,
  Send,
  Sparkles,
  Stamp,
} from 'lucide-react'
import { Suspense, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { BatchDialog } from '../contracts/BatchDialog.tsx'
import { ContractDialog } from '../contracts/ContractDialog.tsx'
import { contractCommands } from '../contracts/contractCommands.ts'
import { ContractStatusBadge, typeLabel } from '../parts/looks.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { useContract } from '../records/contract.ts'
import type { Contract } from '../records/contracts.ts'
import { RenewDialog } from '../renewals/RenewDialog.tsx'
import { contractTabs } from './contractTabs.ts'
import { ReviewDialog } from './ReviewDialog.tsx'

/** From these a contract goes out to be signed. */
const isOpen = ({ status }: Contract) =>
  ['draft', 'negotiation', 'pending_approval', 'approved'].includes(status)

/** What keeps it from going out to be signed, or null. Of one that went out nobody asks. */
const lackingApproval = (contract: Contract) =>
  tableQuery({
    key: ['pactora-lacks-approval', contract.id, contract.revision],
    tables: [
      'pactora_contracts',
      'pactora_approvals',
      'pactora_approval_chains',
      'pactora_settings',
    ],
    enabled: isOpen(contract),
    // The contract's revision is part of the key, so an answer given for one revision is not taken
    // for the next.
    read: () => callDatabase('contract_lacks_approval', { p_contract_id: contract.id }),
  })

/** One contract with everything that belongs to it. */
export function ContractDetail({ id, tab }: { id: string; tab: string | undefined }) {
  // Shown when the query succeeds without a contract. A failed query gets the failure text of the
  // QueryView instead.
  const { open } = useFrame()
  const missing = (
    <EmptyState
      icon={FileQuestionMark}
      title="This contract isn’t here"
      description="It may have been deleted, or you can’t see it."
      actionLabel="Go to Contracts"
      onAction={() => open('contracts')}
      className="m-auto"
    />
  )
  // The id comes from outside this component, so only 36 hex digits and dashes, the shape of a
  // UUID, are passed on. For something like "new" the hook gets null.
  return (
    <QueryView
      query={useContract(/^[\da-f-]{36}$/i.test(id) ? id : null)}
      failure="The contract could not be loaded."
      loading={<ListSkeleton items={8} showAvatar={false} className="p-6" />}
    >
      {(contract) => (contract ? <LoadedContract contract={contract} tab={tab} /> : missing)}
    </QueryView>
  )
}

/**
 * Split from ContractDetail so that its hooks can rely on a contract that is there.
 */
function LoadedContract({ contract, tab }: { contract: Contract; tab: string | undefined }) {
  const { id, title, status, contract_type, contract_number, counterparty } = contract
  // The first two segments of detail are dropped before the screen gets the rest: of "a/text/send"
  // it receives "send". That is how a path can tell a tab what to do on arrival.
  const { open, detail } = useFrame()
  const { mayChange } = usePactora()
  const [isEditing, setEditing] = useState(false)
  const [isReviewed, setReviewed] = useState(false)
  const [isRenewed, setRenewed] = useState(false)
  const [isMoved, setMoved] = useState(false)
  const canEdit = mayChange(contract)
  // A missing or unknown tab falls back to the first one, so contractTabs must never be empty.
  const current = contractTabs.find(({ key }) => key === tab) ?? contractTabs[0]!
  const { Screen } = current

  // Three cases matter here: undefined while there is no answer yet or the question isn't asked,
  // null when nothing is lacking, and otherwise what is lacking.
  const { data: lacking } = useQuery(lackingApproval(contract))
  // Leads to the approvals tab, so it is not offered there, nor while an approval is already
  // pending.
  const approve: Command = {
    id: 'contract.approve',
    label: 'Have it approved',
    icon: Stamp,
    available:
      canEdit && Boolean(lacking) && status !== 'pending_approval' && current.key !== 'approvals',
    run: () => open(`contracts/${id}/approvals`),
  }
  // Compares with null strictly, because undefined only means that the answer isn't known. A
  // looser test would offer sending before the database has replied. The status is checked as
  // well, since the question is only put for an open contract.
  const send: Command = {
    id: 'contract.send',
    label: 'Send to be signed',
    icon: Send,
    available: canEdit && isOpen(contract) && lacking === null,
    run: () => open(`contracts/${id}/text/send`),
  }
  const review: Command = {
    id: 'contract.review',
    label: 'Read with AI',
    icon: Sparkles,
    run: () => setReviewed(true),
  }
  const renew: Command = {
    id: 'contract.renew',
    label: 'Renew…',
    icon: CalendarPlus,
    available: ['signed', 'active', 'renewed', 'expired'].includes(status),
    run: () => setRenewed(true),
  }
  // While signatures are pending the status isn't changed by hand. The dialog is the one for
  // batches, given this single contract.
  const move: Command = {
    id: 'contract.status',
    label: 'Change status…',
    icon: CircleDot,
    available: status !== 'pending_signature',
    run: () => setMoved(true),
  }
  // Relies on contractCommands returning the edit command first. It gets its own button in the
  // header, and the rest go into the menu.
  const [edit, ...rest] = contractCommands(
    contract,
    () => setEditing(true),
    () => open('contracts'),
  )
  // Renew is left out altogether when its status doesn't fit, while move stays in the list and
  // carries its own available flag.
  const others = [review, ...(renew.available ? [renew] : []), move, ...rest]
  // The hook has to run on every render, so without the right to edit it gets an empty list rather
  // than being skipped.
  useCommands(canEdit ? [approve, send, edit!, ...others] : [])

  // The error boundary is keyed by the tab, so an error in one tab doesn't stay on screen when
  // another is opened. Tabs with isFull lay out their own height, and the others scroll inside
  // padding.
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-2 px-4 pt-3 pb-1">
        <IconButton
          icon={ChevronLeft}
          size="icon-sm"
          label="All contracts"
          onClick={() => open('contracts')}
        />
        <div className="min-w-0 flex-1 basis-60">
          <div className="flex items-center gap-2.5 *:last:shrink-0">
            <h2 className="truncate font-semibold text-base" title={title}>
              {title}
            </h2>
            <ContractStatusBadge status={status} />
          </div>
          <p className="truncate text-muted-foreground text-xs">
            {[typeLabel(contract_type), contract_number, counterparty].filter(Boolean).join(' · ')}
          </p>
        </div>
        {canEdit && (
          <div className="flex items-center gap-2">
            <CommandButton command={{ ...edit!, icon: Pencil }} size="sm" iconOnPhone />
            {[approve, send].map(
              (command) =>
                command.available && (
                  <CommandButton
                    key={command.id}
                    command={command}
                    variant="default"
                    size="sm"
                    iconOnPhone
                  />
                ),
            )}
            <CommandMenu commands={others} label="More" />
          </div>
        )}
      </header>
      <Tabs
        label="Parts of the contract"
        tabs={contractTabs.map(({ key, label }) => ({ value: key, label }))}
        value={current.key}
        onValueChange={(key) => open(`contracts/${id}/${key}`)}
        className="shrink-0 [&>:first-child]:px-6"
      />
      <div
        className={cn(
          '@container/view min-h-0 flex-1',
          current.isFull ? 'flex flex-col' : 'overflow-y-auto px-6 py-5',
        )}
      >
        <AppErrorBoundary key={current.key}>
          <Suspense fallback={<ListSkeleton items={6} showAvatar={false} />}>
            <Screen contract={contract} detail={detail.split('/').slice(2).join('/')} />
          </Suspense>
        </AppErrorBoundary>
      </div>
      {isReviewed && <ReviewDialog contract={contract} onClose={() => setReviewed(false)} />}
      {isRenewed && <RenewDialog contract={contract} onClose={() => setRenewed(false)} />}
      {isMoved && <BatchDialog kind="status" chosen={[contract]} onClose={() => setMoved(false)} />}
      {isEditing && <ContractDialog contract={contract} onClose={() => setEditing(false)} />}
    </div>
  )
}
