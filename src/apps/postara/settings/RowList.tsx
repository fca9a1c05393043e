/*
 * Gives the settings pages one way to list, add, edit and delete rows of any kind that has an id.
 * The caller supplies the query, the look of a row and what the buttons do; the list adds the
 * buttons, the states of the query and the question before deleting.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/**
 * The id is the React key of a row, so it must be unique within the list.
 */
interface RowListProps<Item extends { id: string }> {
  query: QueryState<Item[]>
  empty: string
  addLabel: string
  onAdd: () => void
  onEdit?: (item: Item) => void
  /**
   * May return a promise or nothing; the list awaits it and doesn't use the result.
   */
  onRemove: (item: Item) => unknown
  /** What deleting a row leaves as it is, or takes along. */
  removeHint?: string
  /** What a row is called, for people who can't see it. */
  nameOf: (item: Item) => string
  children: (item: Item) => ReactNode
}

/** A short list in the settings: what there is, and one button for another one. */
export function RowList<Item extends { id: string }>({
  query,
  empty,
  addLabel,
  onAdd,
  onEdit,
  onRemove,
  removeHint,
  nameOf,
  children,
}: RowListProps<Item>) {
  const { t } = useMailLocale()
  // The one place that asks before deleting: callers pass an onRemove that deletes straight away,
  // so it must not be called without a yes.
  const remove = async (item: Item) => {
    const isSure = await confirm({
      title: t('settings.deleteTitle', { name: nameOf(item) }),
      description: removeHint,
      confirmLabel: t('common.delete'),
      destructive: true,
    })
    if (isSure) await onRemove(item)
  }
  // The add button stands outside QueryView, so it doesn't depend on the query having rows or
  // having worked. The pencil appears only if onEdit is given; rows that can just be added and
  // deleted leave it out.
  return (
    <div className="grid gap-3">
      <QueryView
        query={query}
        failure={t('settings.failed')}
        isEmpty={(rows) => rows.length === 0}
        empty={<p className="text-muted-foreground">{empty}</p>}
      >
        {(rows) => (
          <Card className="divide-y p-0">
            {rows.map((item) => (
              <div key={item.id} className="flex items-center gap-2 px-4 py-2.5">
                <div className="min-w-0 flex-1">{children(item)}</div>
                {onEdit && (
                  <IconButton
                    variant="ghost"
                    size="icon-sm"
                    icon={Pencil}
                    label={t('common.edit', { name: nameOf(item) })}
                    onClick={() => onEdit(item)}
                  />
                )}
                <IconButton
                  variant="ghost"
                  size="icon-sm"
                  icon={Trash2}
                  label={t('common.deleteNamed', { name: nameOf(item) })}
                  onClick={() => remove(item)}
                />
              </div>
            ))}
          </Card>
        )}
      </QueryView>
      <Button variant="outline" className="w-fit" onClick={onAdd}>
        <Plus aria-hidden />
        {addLabel}
      </Button>
    </div>
  )
}
