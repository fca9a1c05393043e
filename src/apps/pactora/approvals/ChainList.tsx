/*
 * Lists a workspace's approval chains as cards and lets admins add, edit, switch and delete them.
 * One piece of state says which dialog is open, and adding leads straight from the first dialog
 * into the second: the chain that chains.add returns becomes the one being edited. Readers who
 * aren't admins get the same cards without the handlers.
 */
import { Plus, Route } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { ApprovalChainCard } from './ApprovalChainCard.tsx'
import { ChainDialog } from './ChainDialog.tsx'
import { CreateApprovalChainDialog } from './CreateApprovalChainDialog.tsx'
import { type ApprovalChain, chains, toggleChainActive } from './chains.ts'

/** The routes that a workspace's contracts take before they are signed. */
export default function ChainList() {
  const { workspaceId, isAdmin } = usePactora()
  const { query } = chains.useList(workspaceId)
  // Nothing means no dialog, 'new' the one that creates, and a chain the one that edits it. They
  // share one state, so two can't be open at once.
  const [open, setOpen] = useState<'new' | ApprovalChain>()
  const add: Command = {
    id: 'approval-chain.add',
    label: 'New chain',
    icon: Plus,
    available: isAdmin,
    run: () => setOpen('new'),
  }
  useCommands(isAdmin ? [add] : [])
  // Deletes only after the question was agreed to; any other answer leaves the chain alone.
  const remove = async ({ id, name }: ApprovalChain) => {
    const agreed = await confirm({
      title: `Delete “${name}”?`,
      description: 'Requests that are under way go on. Other contracts no longer take this route.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await chains.remove(id)
  }
  // Closing the create dialog clears the state only if it still says 'new'. After a chain was
  // added, the state already holds that chain, and clearing it regardless would shut the edit
  // dialog that is just opening. The edit dialog is keyed by the chain's id, so its fields start
  // from the chain at hand.
  return (
    <>
      <Toolbar>
        <p className="min-w-0 flex-1 text-muted-foreground">
          A contract takes the strictest chain that fits it, and isn’t signed past it.
        </p>
        {isAdmin && <CommandButton command={add} variant="default" />}
      </Toolbar>
      <QueryView
        query={query}
        failure="The chains could not be loaded."
        empty={
          <EmptyState
            isSecondOffer
            icon={Route}
            title="No approval chains yet"
            description={
              isAdmin
                ? 'Say once who approves which contracts, and in which order.'
                : 'The workspace’s admins say who approves which contracts.'
            }
            command={add}
          />
        }
      >
        {(rows) => (
          <ul className="grid shrink-0 grid-cols-[repeat(auto-fill,minmax(min(100%,24rem),1fr))] gap-3">
            {rows.map((chain) => (
              <li key={chain.id}>
                <ApprovalChainCard
                  chain={chain}
                  {...(isAdmin && {
                    // The card's callbacks don't wait for the result, and void marks the promise
                    // as dropped on purpose.
                    onToggle: (id, isActive) => void toggleChainActive(id, isActive),
                    onEdit: () => setOpen(chain),
                    onDelete: () => void remove(chain),
                  })}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {open === 'new' && workspaceId && (
        <CreateApprovalChainDialog
          onSubmit={async (values) =>
            setOpen(await chains.add({ workspace_id: workspaceId, ...values }))
          }
          onClose={() => setOpen((now) => (now === 'new' ? undefined : now))}
        />
      )}
      {open && open !== 'new' && (
        <ChainDialog key={open.id} chain={open} onClose={() => setOpen(undefined)} />
      )}
    </>
  )
}
