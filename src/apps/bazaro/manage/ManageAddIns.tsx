/*
 * Lets a user arrange, switch on or off and uninstall the add-ins they have installed.
 * ManageAddIns takes the stored lists and the functions that change them from useMarketplaceState,
 * narrows the catalogue to what is installed, and passes the result both to SidebarOrder and to
 * one AddInCard per item. The components below it draw from their props, and a drop, a switch or
 * an uninstall goes back up through a callback. A drag starts at the button in Chip, passes
 * through the handlers that useReorder gives to DndContext, and ends in replaceOrder.
 */
import { DndContext } from '@dnd-kit/core'
import { rectSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable'
import { GripVertical, Info, Settings, Store, Trash } from 'lucide-react'
import { useNavigate } from 'react-router'
import {
  mergedOrder,
  shownOrder,
  useDisabledPlugins,
  useMarketplaceState,
} from '#core/apps/addIns.ts'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useReorder } from '#core/ui/useReorder.ts'
import { ItemIcon } from '../ItemIcon.tsx'
import { type MarketplaceItem, marketplaceItems } from '../marketplaceData.ts'

/** What stands in one's own sidebar, and in which order. */
export default function ManageAddIns() {
  const { installed, disabled, order, switchAddIn, uninstall, replaceOrder, resetOrder } =
    useMarketplaceState()
  const disabledForAll = useDisabledPlugins()
  const { open } = useFrame()
  const apps = suiteApps()
  // An item must pass three tests: its id is installed, it is not disabled for all, and a suite
  // app has the same id. The catalogue also lists things found inside an app, and the last test
  // drops those unless their id is itself an app's id.
  const items = marketplaceItems().filter(
    ({ id }) =>
      installed.includes(id) && !disabledForAll.includes(id) && apps.some((app) => app.id === id),
  )
  // Tests the filtered list and not the stored one, so this also appears when ids are installed
  // but none of them passes the filter. It comes after the hooks, which React needs to run in the
  // same order on each render.
  if (items.length === 0) {
    return (
      <EmptyState
        icon={Store}
        title="Nothing installed yet"
        description="Choose in the marketplace what your sidebar shows."
        actionLabel="Open the marketplace"
        onAction={() => open('browse')}
      />
    )
  }
  return (
    <div className="flex flex-col gap-6">
      <SidebarOrder
        addIns={items}
        order={order}
        disabled={disabled}
        onReorder={replaceOrder}
        onReset={resetOrder}
      />
      <div className="grid grid-cols-1 gap-3 @lg/view:grid-cols-2 @2xl/view:grid-cols-3">
        {items.map((item) => (
          <AddInCard
            key={item.id}
            item={item}
            isOn={!disabled.includes(item.id)}
            onSwitch={(isOn) => void switchAddIn(item.id, isOn)}
            onUninstall={() => uninstall(item.id)}
          />
        ))}
      </div>
    </div>
  )
}

interface SidebarOrderProps {
  addIns: readonly MarketplaceItem[]
  order: readonly string[]
  disabled: readonly string[]
  onReorder: (ids: string[]) => unknown
  onReset: () => unknown
}

function SidebarOrder({ addIns, order, disabled, onReorder, onReset }: SidebarOrderProps) {
  const shown = shownOrder(addIns, order, disabled)
  // Dragging rearranges only the chips on show. Their new ids are therefore merged with the stored
  // order and the disabled list before saving, since onReorder receives a whole order and not just
  // the part that was dragged.
  const reorder = useReorder(
    shown,
    ({ id }) => id,
    (items) =>
      void onReorder(
        mergedOrder(
          items.map(({ id }) => id),
          order,
          disabled,
        ),
      ),
  )
  // The parent renders this section only when there are items, so an empty list here means that
  // none of them is to be shown. The cards below stay on the page, and with them the switches.
  if (shown.length === 0) {
    return (
      <p className="text-center text-muted-foreground">No add-ins enabled for sidebar display.</p>
    )
  }
  // SortableContext needs its ids in the same order as the chips are rendered, so both come from
  // shown. The rect strategy suits chips that wrap over several rows.
  return (
    <section aria-label="Sidebar Order">
      <div className="mb-3 flex items-start justify-between">
        <div>
          <h2 className="font-semibold text-base">Sidebar Order</h2>
          <p className="text-muted-foreground">Drag to reorder add-ins in the sidebar</p>
        </div>
        <Button variant="ghost" size="sm" onClick={onReset}>
          Reset
        </Button>
      </div>
      <DndContext {...reorder}>
        <SortableContext items={shown.map(({ id }) => id)} strategy={rectSortingStrategy}>
          <ul className="flex flex-wrap gap-2">
            {shown.map((item) => (
              <Chip key={item.id} item={item} />
            ))}
          </ul>
        </SortableContext>
      </DndContext>
    </section>
  )
}

function Chip({ item }: { item: MarketplaceItem }) {
  // The id must be one of those given to SortableContext, or the chip takes no part in the
  // sorting.
  const { setNodeRef, attributes, listeners, transform, transition, isDragging } = useSortable({
    id: item.id,
  })
  // Only x and y of the transform are used. dnd-kit also supplies scale factors, which would
  // stretch a chip when it passes one of another width. The list item is what moves, while the
  // button inside carries the listeners, so it serves as the handle.
  return (
    <li
      ref={setNodeRef}
      style={{
        transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined,
        transition,
      }}
      className={cn(isDragging && 'relative z-10')}
    >
      <button
        type="button"
        {...attributes}
        {...listeners}
        aria-label={`Move ${item.name}`}
        className={cn(
          'flex cursor-grab touch-none items-center gap-2 rounded-md border bg-card py-1.5 pr-3 pl-1.5 hover:bg-accent active:cursor-grabbing',
          isDragging && 'shadow-popover',
        )}
      >
        <GripVertical aria-hidden className="size-4 text-muted-foreground" />
        <ItemIcon item={item} className="size-5" />
        {item.name}
      </button>
    </li>
  )
}

interface AddInCardProps {
  item: MarketplaceItem
  isOn: boolean
  onSwitch: (isOn: boolean) => void
  onUninstall: () => unknown
}

function AddInCard({ item, isOn, onSwitch, onUninstall }: AddInCardProps) {
  // Two ways to move: open takes a place within this app, such as 'item/' and an id, while
  // navigate takes the full route of the add-in's own app.
  const { open } = useFrame()
  const navigate = useNavigate()
  const { name, description, isBuiltIn, appRoute } = item
  // The card holds no on/off state; the switch shows isOn and reports the wanted value. Built-in
  // items can be switched off but get no uninstall button. As appRoute is optional, the settings
  // button does nothing for an item without one.
  return (
    <Card className={cn('flex flex-col gap-3 transition-opacity', !isOn && 'opacity-60')}>
      <div className="flex items-start gap-3">
        <ItemIcon item={item} className="size-12" />
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{name}</p>
          <p className="line-clamp-2 text-muted-foreground">{description}</p>
        </div>
        <span className="flex flex-col items-end gap-1">
          {isBuiltIn && <Badge tone="primary">Built-in</Badge>}
          {!isOn && <Badge>Disabled</Badge>}
        </span>
      </div>
      <div className="mt-auto flex items-center justify-between">
        <span className="text-muted-foreground">{isOn ? 'Enabled' : 'Disabled'}</span>
        <Switch
          checked={isOn}
          onCheckedChange={onSwitch}
          aria-label={`${isOn ? 'Disable' : 'Enable'} ${name}`}
        />
      </div>
      <div className="flex gap-2">
        <Button size="sm" className="flex-1" onClick={() => open(`item/${item.id}`)}>
          <Info aria-hidden /> Details
        </Button>
        <IconButton
          icon={Settings}
          size="icon-sm"
          label={`Open ${name}, where its settings are`}
          onClick={() => appRoute && navigate(appRoute)}
        />
        {!isBuiltIn && (
          <IconButton
            icon={Trash}
            size="icon-sm"
            label={`Uninstall ${name}`}
            className="text-destructive"
            onClick={onUninstall}
          />
        )}
      </div>
    </Card>
  )
}
