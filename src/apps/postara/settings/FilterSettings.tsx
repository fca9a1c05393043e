/*
 * Lists the filters of a mailbox, switches them on and off, runs them on request and edits one in
 * a dialog. A filter is a group of conditions and a list of actions, both stored as JSON, so
 * actions are brought into a known shape before they are shown or edited. On saving,
 * validateFilter sees the whole form first, and blank conditions are dropped after that. One state
 * value in Filters decides whether the dialog is closed, blank or filled from a row.
 */
import { Play, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Json, Row } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { ConditionList } from '#core/filters/ConditionList.tsx'
import type { ConditionField } from '#core/filters/conditionFields.ts'
import { AddedRows } from '#core/ui/AddedRows.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { RecordConditionGroup } from '#lib/databases/recordFilters.ts'
import { isObject, readList, readText } from '#lib/read.ts'
import { categories } from '../inbox/folders.ts'
import { wholeTime } from '../parts/times.ts'
import { type MailText, useMailLocale } from '../texts/useMailLocale.tsx'
import { OwnPanel } from './OwnPanel.tsx'
import { RowList } from './RowList.tsx'
import { type FilterAction, type FilterCondition, validateFilter } from './validation.ts'

/**
 * Filters come by rising priority, and those of equal priority with the oldest first: priorities
 * 2, 1, 1 are listed as the older 1, the newer 1, then 2.
 */
const filters = defineRecords({
  table: 'postara_filters',
  key: 'postara-filters',
  scope: 'account_id',
  order: [
    ['priority', 'asc'],
    ['created_at', 'asc'],
  ],
  alsoChanges: ['postara_labels'],
})
type MailFilter = Row<'postara_filters'>

/** What a filter can ask of a mail, as the view postara_filter_mails has it. */
const fields = [
  ['sender', 'text'],
  ['recipients', 'text'],
  ['subject', 'text'],
  ['body', 'text'],
  ['files', 'text'],
  ['megabytes', 'number'],
  ['category', 'select'],
] as const

/**
 * The order here is the order in the menu. An entry is also the end of a text key under
 * filters.action, so a new one needs its text, and a place in withValue if it takes typed text.
 */
const actionTypes = [
  'label',
  'archive',
  'mark_read',
  'star',
  'priority',
  'trash',
  'junk',
  'forward',
] as const
/**
 * The actions that carry a value. Label and forward get a text input from this set, while the
 * dialog draws a menu for priority before it looks here.
 */
const withValue = new Set(['label', 'forward', 'priority'])

/**
 * Stored JSON can hold anything, so entries that aren't objects are left out and a missing type or
 * value becomes empty text: [{ type: 'star' }, 5] gives one action, star with the value ''. The
 * list and the dialog both rely on getting text here.
 */
const readActions = (stored: unknown): FilterAction[] =>
  readList(stored)
    .filter(isObject)
    .map(({ type, value }) => ({ type: readText(type, ''), value: readText(value, '') }))

/**
 * OwnPanel calls the function only when there is an account and it is the user's own, so Filters
 * can take its id for granted.
 */
export default function FilterSettings() {
  return <OwnPanel>{(accountId) => <Filters accountId={accountId} />}</OwnPanel>
}

function Filters({ accountId }: { accountId: string }) {
  const { t, locale } = useMailLocale()
  const { query, rows } = filters.useList(accountId)
  // Undefined means no dialog, 'new' a blank one, and a row that row's dialog. Closing sets it
  // back to undefined, which unmounts the dialog and drops what was typed.
  const [edited, setEdited] = useState<MailFilter | 'new'>()
  // Runs the filters on the server rather than here. The filters are named as changed along with
  // the threads, because their rows show a count of matches and the time of the last run.
  const runNow = () =>
    write({
      run: () => callFunction('postara-rules-engine', { accountId }),
      changes: ['postara_filters', 'postara_threads'],
      success: ({ matches }) => t('filters.ran', { count: matches }),
    })
  // Under its name a filter shows its actions, with the value after a colon if there is one, so a
  // label action with the value 'Work' ends in ': Work'. The count of matches is added only once
  // last_run_at is set. The button for running shows only if there is at least one filter.
  return (
    <div className="grid gap-3">
      <p className="text-muted-foreground">{t('filters.intro')}</p>
      <RowList
        query={query}
        empty={t('filters.empty')}
        addLabel={t('filters.add')}
        nameOf={({ name }) => name}
        onAdd={() => setEdited('new')}
        onEdit={setEdited}
        onRemove={({ id }) => filters.remove(id)}
      >
        {(filter) => (
          <div className="flex items-center gap-3">
            <Switch
              aria-label={filter.name}
              checked={filter.is_active}
              onCheckedChange={(is_active) => filters.update({ id: filter.id, is_active })}
            />
            <span className="min-w-0">
              <span className="block truncate">{filter.name}</span>
              <span className="block truncate text-muted-foreground text-xs">
                {readActions(filter.actions)
                  .map(
                    ({ type, value }) =>
                      `${t(`filters.action.${type}` as MailText)}${value ? `: ${value}` : ''}`,
                  )
                  .join(', ')}
                {filter.last_run_at &&
                  ` · ${t('filters.met', { count: filter.match_count, time: wholeTime(filter.last_run_at, locale) })}`}
              </span>
            </span>
          </div>
        )}
      </RowList>
      {rows.length > 0 && (
        <Button variant="ghost" className="w-fit" onClick={runNow}>
          <Play aria-hidden />
          {t('filters.runNow')}
        </Button>
      )}
      {edited && (
        <FilterDialog
          accountId={accountId}
          filter={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}

/**
 * The fields are filled from the filter when the dialog mounts and aren't updated from it later,
 * so a refetch in the background doesn't overwrite what is being typed.
 */
function FilterDialog({
  accountId,
  filter,
  onClose,
}: {
  accountId: string
  filter?: MailFilter
  onClose: () => void
}) {
  const { t } = useMailLocale()
  const [name, setName] = useState(filter?.name ?? '')
  // Only a stored false means 'or'; a new filter has no match_all yet and so starts with 'and'. It
  // also starts with one blank condition on the sender, so there is a row to fill in.
  const [group, setGroup] = useState<RecordConditionGroup>({
    logic: filter?.match_all === false ? 'or' : 'and',
    conditions: filter
      ? (readList(filter.conditions) as RecordConditionGroup['conditions'])
      : [{ field: 'sender', operator: 'contains', value: '' }],
  })
  // An existing filter without actions stays without them here; the blank label action is for new
  // filters.
  const [actions, setActions] = useState<FilterAction[]>(
    filter ? readActions(filter.actions) : [{ type: 'label', value: '' }],
  )
  // Spreading false adds nothing, so category alone gets options, taken from the mailbox's own
  // categories and translated.
  const offered = fields.map(
    ([value, type]): ConditionField => ({
      value,
      type,
      label: t(`filters.field.${value}`),
      ...(value === 'category' && {
        options: categories.map(({ key, label }) => ({ value: key, label: t(label) })),
      }),
    }),
  )
  const save = async () => {
    const conditions = group.conditions as FilterCondition[]
    // Only the first message is used. An empty list leaves wrong undefined, and saving goes on.
    const [wrong] = validateFilter({ name, conditions, actions })
    // A message about the name is returned so that it belongs to the name field; any other is
    // thrown, as the conditions and actions have no named field. The wording decides which it is,
    // so a message reworded in validation.ts must still match here to stay with its field.
    if (wrong && /name (is|must)/i.test(wrong)) return { name: wrong }
    if (wrong) throw new Error(wrong)
    // Conditions without a value are dropped. The value is turned into text first so that the
    // number 0 counts as one: of the values '  ', null and 0, only 0 is kept.
    const values = {
      name: name.trim(),
      match_all: group.logic === 'and',
      conditions: conditions.filter(({ value }) => String(value ?? '').trim()) as object[] as Json,
      actions: actions as object[] as Json,
    }
    // The account is sent only when adding, so an edit can't move a filter to another mailbox.
    if (filter) await filters.update({ id: filter.id, ...values })
    else await filters.add({ account_id: accountId, ...values })
    onClose()
  }
  // Choosing another type for an action replaces its value, since a label's name makes no sense as
  // an address to forward to. Going from label 'Work' to priority sets 'important', so that the
  // priority menu has a valid choice at once, and going back to label leaves ''. An added row
  // starts as archive without a value, which is why the text input falls back to ''.
  return (
    <FormDialog
      title={t(filter ? 'filters.edit' : 'filters.add')}
      onSubmit={save}
      onClose={onClose}
      size="lg"
    >
      <Field label={t('common.name')} name="name" className="col-span-full">
        <Input value={name} onValueChange={setName} autoFocus />
      </Field>
      <OutsideField>
        <div className="col-span-full grid gap-2">
          <h3 className="font-medium">{t('filters.when')}</h3>
          <ConditionList fields={offered} group={group} onChange={setGroup} />
          <h3 className="font-medium">{t('filters.then')}</h3>
          <AddedRows
            items={actions}
            noun={t('filters.actionNoun')}
            newItem={(): FilterAction => ({ type: 'archive' })}
            onChange={setActions}
          >
            {(action, change, remove) => (
              <div className="flex items-center gap-2">
                <Select
                  aria-label={t('filters.what')}
                  options={actionTypes.map((value) => ({
                    value,
                    label: t(`filters.action.${value}`),
                  }))}
                  value={action.type as 'label'}
                  onValueChange={(type) =>
                    change({ type, value: type === 'priority' ? 'important' : '' })
                  }
                />
                {action.type === 'priority' ? (
                  <Select
                    aria-label={t('priority.menu')}
                    options={(['urgent', 'important', 'normal', 'low'] as const).map((value) => ({
                      value,
                      label: t(`priority.${value}`),
                    }))}
                    value={action.value as 'urgent'}
                    onValueChange={(value) => change({ ...action, value })}
                  />
                ) : (
                  withValue.has(action.type) && (
                    <Input
                      aria-label={t(`filters.action.${action.type}` as MailText)}
                      value={action.value ?? ''}
                      onValueChange={(value) => change({ ...action, value })}
                    />
                  )
                )}
                <IconButton
                  variant="ghost"
                  size="icon-sm"
                  icon={Trash2}
                  label={t('common.delete')}
                  onClick={remove}
                />
              </div>
            )}
          </AddedRows>
        </div>
      </OutsideField>
    </FormDialog>
  )
}
