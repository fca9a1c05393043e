/*
 * Lists the suite's apps in their shared order and saves a new order as one row of `app_settings`.
 * The component keeps no order of its own: each render sorts the apps by what `useAppOrder`
 * returns, and a drag or Reset goes through `saveOrder`.
 */
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Section } from '#core/ui/Page.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { useAppOrder } from '#core/workspaces/suiteFlags.ts'

/**
 * `expect` gives the query under `app-order` the ids it should hold after the write. An empty list
 * means that no order is set, which is also what disables Reset.
 */
const saveOrder = (ids: string[]) =>
  write<void>({
    run: async () => {
      // The value is replaced as a whole, so `ids` has to name the complete order and not just the
      // app that moved.
      const row = { key: 'app_order', value: { ids } as Json }
      dataOf(await supabase.from('app_settings').upsert(row).select('key').single())
    },
    changes: ['app_settings'],
    expect: { key: ['app-order'], update: () => ids },
  })

/** The order in which the launcher shows the apps to everyone who hasn't arranged their own. */
export default function AppOrder() {
  const { appOrder } = useAppOrder()
  // Apps missing from the saved order go last. With the order b, a and the apps a, b, c the places
  // are 1, 0 and 2, which gives b, a, c. Several missing apps share the last place and keep their
  // given order, as the sort is stable.
  const placeOf = (id: string) => (appOrder.includes(id) ? appOrder.indexOf(id) : appOrder.length)
  // Sorts a copy, because `sort` would rearrange the array that `suiteApps` returned.
  const apps = [...suiteApps()].sort((a, b) => placeOf(a.id) - placeOf(b.id))
  return (
    <Section
      className="max-w-2xl"
      title="Order of the apps"
      description="As the launcher shows them to everyone who hasn’t arranged their own."
      actions={
        <Button
          variant="outline"
          size="sm"
          disabled={appOrder.length === 0}
          onClick={() => saveOrder([])}
        >
          Reset
        </Button>
      }
    >
      <Card className="p-1">
        <SortableList
          items={apps}
          itemId={({ id }) => id}
          itemName={({ title }) => title}
          onReorder={(next) => void saveOrder(next.map(({ id }) => id))}
        >
          {({ id, title, description }, handle) => (
            <div className="flex items-center gap-3 rounded-md px-2 py-1.5">
              {handle}
              <AppIcon appId={id} className="size-6" />
              <span className="font-medium">{title}</span>
              <span className="min-w-0 flex-1 truncate text-muted-foreground">{description}</span>
            </div>
          )}
        </SortableList>
      </Card>
    </Section>
  )
}
