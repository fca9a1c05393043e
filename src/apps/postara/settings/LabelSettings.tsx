/*
 * Manages a mailbox's labels as a tree that is built from their names alone: a slash puts one
 * label below another. Indentation, arrows and folding are worked out from the names on each
 * render, over the flat list the query gives. Which labels are folded is kept in the component's
 * state, so they are all open again after it is mounted anew. The dialog adds a label or changes
 * the name and colour of one.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { labels, type MailLabel } from '../records/labels.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { RowList } from './RowList.tsx'

/**
 * Stands for a missing colour in the list and is the dialog's starting value, so saving a label
 * that had no colour stores this one.
 */
const usualColor = '#64748b'

export default function LabelSettings() {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { query } = labels.useList(accountId)
  const [edited, setEdited] = useState<MailLabel | 'new'>()
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set())
  // The slash is part of the test: 'Work/Tax' is below 'Work', but 'Workshop' isn't, and neither
  // is 'Work' itself.
  const isBelow = (name: string, parent: string) => name.startsWith(`${parent}/`)
  // Set.delete says whether the name was there, so one call both unfolds and tells if folding is
  // needed instead. It works on a copy, because React would take the same Set for no change.
  const toggle = (name: string) => {
    const next = new Set(collapsed)
    if (!next.delete(name)) next.add(name)
    setCollapsed(next)
  }
  // toSorted copies, so the array held by the query keeps its order. A label is hidden if any
  // label above it is folded: folding 'A' hides 'A/B' and 'A/B/C' alike. If 'A/B' was folded too,
  // it still is when 'A' opens again.
  const data = query.data
    ?.toSorted((a, b) => a.name.localeCompare(b.name))
    .filter(({ name }) => ![...collapsed].some((parent) => isBelow(name, parent)))
  // Without an account the list gets an empty result that is already there, and its add button
  // does nothing, as there is nowhere to add a label.
  return (
    <>
      <RowList
        query={accountId ? { ...query, data } : { data: [], error: null, refetch: () => {} }}
        empty={t('labelManager.empty')}
        addLabel={t('labelManager.newLabel')}
        nameOf={({ name }) => name}
        onAdd={() => accountId && setEdited('new')}
        onEdit={setEdited}
        onRemove={({ id }) => labels.remove(id)}
        removeHint={t('labels.deleteDesc')}
      >
        {({ name, color, folder_id }) => {
          // One step per slash, 16 pixels each: 'A/B/C' has depth 2 and is indented by 32. From
          // the fourth slash on it stays at 64, so that deep names keep room for their text.
          const depth = Math.min(name.split('/').length - 1, 4)
          // Asks all labels, not the filtered ones: the children of a folded label are missing
          // from data, so its arrow would vanish and it couldn't be opened again.
          const isParent = query.data?.some((each) => isBelow(each.name, name))
          const isFolded = collapsed.has(name)
          return (
            <span
              className="flex items-center gap-2"
              style={{ paddingInlineStart: depth * 16 }}
              title={name}
            >
              {isParent ? (
                <IconButton
                  variant="ghost"
                  size="icon-sm"
                  icon={ChevronDown}
                  label={t(isFolded ? 'labels.expand' : 'labels.collapse')}
                  aria-expanded={!isFolded}
                  className={isFolded ? '-rotate-90 rtl:rotate-90' : undefined}
                  onClick={() => toggle(name)}
                />
              ) : (
                <span className="w-7" />
              )}
              <span
                aria-hidden
                className="size-3 rounded-full"
                style={{ background: color ?? usualColor }}
              />
              {name.split('/').at(-1)?.trim() || name}
              {folder_id && (
                <span className="text-muted-foreground text-xs">{t('labels.folder')}</span>
              )}
            </span>
          )
        }}
      </RowList>
      {edited && accountId && (
        <LabelDialog
          accountId={accountId}
          label={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

function LabelDialog({
  accountId,
  label,
  onClose,
}: {
  accountId: string
  label?: MailLabel
  onClose: () => void
}) {
  const { t } = useMailLocale()
  const [name, setName] = useState(label?.name ?? '')
  const [color, setColor] = useState(label?.color ?? usualColor)
  // The name edited here is the full path, slashes included, though the list shows only its last
  // part. Spaces alone count as no name, and spaces around it are cut off.
  const save = async () => {
    if (!name.trim()) return { name: t('common.nameMissing') }
    const values = { name: name.trim(), color }
    if (label) await labels.update({ id: label.id, ...values })
    else await labels.add({ account_id: accountId, ...values })
    onClose()
  }
  return (
    <FormDialog
      title={t(label ? 'labelManager.update' : 'labelManager.newLabel')}
      onSubmit={save}
      onClose={onClose}
      size="sm"
    >
      <Field label={t('common.name')} name="name" help={t('labels.nestHelp')}>
        <Input value={name} onValueChange={setName} maxLength={100} autoFocus />
      </Field>
      <Field label={t('labels.color')}>
        <ColorButton value={color} onChange={setColor} label={t('labels.color')} />
      </Field>
    </FormDialog>
  )
}
