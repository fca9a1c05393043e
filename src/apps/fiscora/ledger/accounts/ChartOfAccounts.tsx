import {
  DndContext,
  type DragEndEvent,
  PointerSensor,
  pointerWithin,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import {
  Archive,
  ArchiveRestore,
  BookOpen,
  LayoutTemplate,
  Lock,
  LockOpen,
  Pencil,
  Plus,
  Trash2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type AccountNode,
  type AccountType,
  accountTypes,
  buildAccountTree,
  isDebitNormal,
  type LedgerAccount,
} from '#lib/ledger/accounts.ts'
import { sum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { Amount } from '../../kit/Amount.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { AccountDialog, type NewAccount } from './AccountDialog.tsx'
import { AccountRow } from './AccountRow.tsx'
import { AccountTypeDropZone } from './AccountTypeDropZone.tsx'
import { accounts as records } from './accounts.ts'
import { accountTypeLooks } from './accountTypeLooks.ts'
import { CoaLockDialog } from './CoaLockDialog.tsx'
import { TemplateDialog } from './TemplateDialog.tsx'
import { useChartOfAccounts, useCoaLock } from './useChartOfAccounts.ts'

/** The tree as it is listed: every account followed by those below it. */
const flatten = (nodes: readonly AccountNode[]): AccountNode[] =>
  nodes.flatMap((node) => [node, ...flatten(node.children)])

/** Of a type. Each row can be dragged and dropped on, and a thousand of them take seconds to open. */
const firstRows = 150

export default function ChartOfAccounts() {
  const { accounts, query, balances, reparentAccount, deleteAccount } = useChartOfAccounts()
  const { lock, isLocked } = useCoaLock()
  const { money } = useFinanceFormats()
  const confirm = useConfirm()
  const canWrite = useMay('accounting.edit')
  const canLock = useMay('admin')
  const canEdit = canWrite && !isLocked
  const [search, setSearch] = useState('')
  const [showsArchived, setShowsArchived] = useState(false)
  const [folded, setFolded] = useState<ReadonlySet<AccountType>>(new Set())
  const [whole, setWhole] = useState<ReadonlySet<AccountType>>(new Set())
  const [edited, setEdited] = useState<LedgerAccount | NewAccount>()
  const [isChoosing, setIsChoosing] = useState(false)
  const [isLocking, setIsLocking] = useState(false)
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 6 } }))

  const groups = useMemo(() => {
    const shown = accounts.filter(
      ({ code, name, is_active }) =>
        (showsArchived || is_active) && matchesSearch(search, [code, name]),
    )
    return accountTypes.map((type) => ({
      type,
      rows: flatten(buildAccountTree(shown.filter((each) => each.account_type === type))),
    }))
  }, [accounts, search, showsArchived])

  const balanceOf = ({ id, account_type }: LedgerAccount) => {
    const balance = balances.get(id) ?? 0
    return isDebitNormal(account_type) || balance === 0 ? balance : -balance
  }

  const add: Command = {
    id: 'account.add',
    label: 'New account',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited({ account_type: 'asset' }),
  }
  const choose: Command = {
    id: 'account.template',
    label: 'Add from template',
    icon: LayoutTemplate,
    available: canEdit,
    run: () => setIsChoosing(true),
  }
  const changeLock: Command = {
    id: 'account.lock',
    label: isLocked ? 'Unlock' : 'Lock',
    icon: isLocked ? LockOpen : Lock,
    available: canLock,
    run: () => setIsLocking(true),
  }
  useCommands([add, choose, changeLock])

  const commandsOf = (account: LedgerAccount): Command[] => {
    const { id, name, is_active } = account
    const type = account.account_type as AccountType
    return [
      {
        id: `account.edit.${id}`,
        label: 'Edit account',
        icon: Pencil,
        run: () => setEdited(account),
      },
      {
        id: `account.below.${id}`,
        label: 'New account below',
        icon: Plus,
        run: () => setEdited({ account_type: type, parent_account_id: id }),
      },
      {
        id: `account.archive.${id}`,
        label: is_active ? 'Archive' : 'Restore',
        icon: is_active ? Archive : ArchiveRestore,
        run: () => records.update({ id, is_active: !is_active }),
      },
      {
        id: `account.delete.${id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        run: async () => {
          const agreed = await confirm({
            title: `Delete ${name}?`,
            description: 'Only an account without postings can be deleted.',
            confirmLabel: 'Delete',
          })
          if (agreed) await deleteAccount(id)
        },
      },
    ]
  }

  const drop = ({ active, over }: DragEndEvent) => {
    if (!over || over.id === active.id) return
    const account = accounts.find(({ id }) => id === active.id)
    const isTop = over.data.current?.kind === 'root'
    if (isTop && over.data.current?.account_type !== account?.account_type) {
      return financeToast.error('Parent must be the same account type.')
    }
    const move = { id: String(active.id), newParentId: isTop ? null : String(over.id) }
    // What the backend refuses tells itself.
    reparentAccount(move).catch((error) => error.isShown ?? financeToast.error(error))
  }

  const toggle = (type: AccountType) => {
    const next = new Set(folded)
    if (!next.delete(type)) next.add(type)
    setFolded(next)
  }

  return (
    <>
      <Toolbar>
        <SearchField label="Search accounts" value={search} onValueChange={setSearch} />
        <Switch label="Archived" checked={showsArchived} onCheckedChange={setShowsArchived} />
        <div className="ml-auto flex flex-wrap gap-2">
          {canLock && <CommandButton command={changeLock} size="sm" />}
          {canEdit && <CommandButton command={choose} size="sm" />}
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      {isLocked && (
        <Notice>The chart is locked, and postings go on as usual. Reason: {lock?.reason}</Notice>
      )}
      <QueryView
        query={query}
        failure="The accounts could not be loaded."
        empty={
          <EmptyState
            icon={BookOpen}
            title="No accounts yet"
            description="A template brings the accounts that a business of your kind needs."
            {...(canEdit && {
              actionLabel: 'Start from a template',
              onAction: choose.run,
              secondaryAction: { label: 'New account', onClick: add.run },
            })}
          />
        }
      >
        {() => (
          <DndContext sensors={sensors} collisionDetection={pointerWithin} onDragEnd={drop}>
            <div className="flex flex-col gap-3 pb-4">
              {groups.map(({ type, rows }) => (
                <section
                  key={type}
                  aria-label={accountTypeLooks[type].label}
                  className="shrink-0 overflow-hidden rounded-lg border bg-card"
                >
                  <AccountTypeDropZone
                    type={type}
                    look={accountTypeLooks[type]}
                    count={rows.length}
                    isExpanded={!folded.has(type)}
                    onToggle={() => toggle(type)}
                    totalLabel={money(sum(rows.map(balanceOf)))}
                  />
                  {!folded.has(type) && rows.length > 0 && (
                    <ul>
                      {(whole.has(type) ? rows : rows.slice(0, firstRows)).map((account) => (
                        <AccountRow
                          key={account.id}
                          account={account}
                          balance={<Amount value={balanceOf(account)} />}
                          isEmpty={balanceOf(account) === 0}
                          canMove={canEdit}
                          onOpen={canEdit ? () => setEdited(account) : undefined}
                          commands={canEdit ? commandsOf(account) : []}
                        />
                      ))}
                      {rows.length > firstRows && !whole.has(type) && (
                        <li className="border-t p-1">
                          <Button
                            variant="ghost"
                            size="sm"
                            onClick={() => setWhole(new Set([...whole, type]))}
                          >
                            Show all {writeFigure(rows.length)}
                          </Button>
                        </li>
                      )}
                    </ul>
                  )}
                </section>
              ))}
            </div>
          </DndContext>
        )}
      </QueryView>
      {edited && (
        <AccountDialog
          {...('id' in edited ? { account: edited } : { start: edited })}
          onClose={() => setEdited(undefined)}
        />
      )}
      {isChoosing && <TemplateDialog onClose={() => setIsChoosing(false)} />}
      <CoaLockDialog open={isLocking} onOpenChange={setIsLocking} currentlyLocked={isLocked} />
    </>
  )
}
