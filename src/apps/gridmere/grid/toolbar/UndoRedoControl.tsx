import { History, Redo2, Trash2, Undo2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuGroup, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { usePlatform } from '#core/ui/platform.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { ChangeKind, SheetHistory } from '../../workbook/sheetHistory.ts'

const kinds: Record<ChangeKind, string> = {
  cells: 'Cells',
  rows: 'Rows',
  columns: 'Columns',
  formats: 'Formats',
  import: 'Import',
}

export function sinceThen(timestamp: number, now: number): string {
  const minutes = Math.floor((now - timestamp) / 60_000)
  if (minutes < 1) return 'just now'
  return minutes < 60 ? `${minutes} min ago` : `${Math.floor(minutes / 60)} h ago`
}

/** Undo, redo, and what was done last. */
export function UndoRedoControl({ history }: { history: SheetHistory }) {
  const { isMac } = usePlatform()
  const isRunning = history.isUndoing || history.isRedoing
  const shown = history.getRecentHistory(8)
  const left = history.undoCount - shown.length
  const buttons = [
    {
      label: 'Undo',
      icon: Undo2,
      isOn: history.canUndo,
      isTurning: history.isUndoing,
      next: history.lastAction,
      keys: isMac ? '⌘Z' : 'Ctrl+Z',
      run: history.undo,
    },
    {
      label: 'Redo',
      icon: Redo2,
      isOn: history.canRedo,
      isTurning: history.isRedoing,
      next: history.nextRedoAction,
      keys: isMac ? '⌘⇧Z' : 'Ctrl+Y',
      run: history.redo,
    },
  ]
  return (
    <div className="flex shrink-0 items-center">
      {buttons.map(({ label, icon: Icon, isOn, isTurning, next, keys, run }) => (
        <Tooltip
          key={label}
          delay={300}
          content={`${label}${next ? `: ${next.description}` : ''}  ${keys}`}
        >
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={label}
            disabled={!isOn || isRunning}
            onClick={() => void run().catch(() => {})}
          >
            <Icon aria-hidden className={cn(isTurning && 'animate-spin')} />
          </Button>
        </Tooltip>
      ))}
      {shown.length > 0 && (
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={History} label="Recent changes" size="icon-sm" />}
        >
          <MenuGroup label={`Recent Changes (${history.undoCount})`}>
            {shown.map(({ id, type, description, timestamp }) => (
              <div key={id} className="px-2 py-1">
                <p className="truncate">{description}</p>
                <p className="text-muted-foreground text-xs">
                  {kinds[type!]} · {sinceThen(timestamp, Date.now())}
                </p>
              </div>
            ))}
            {left > 0 && <p className="px-2 py-1 text-muted-foreground text-xs">+{left} more</p>}
          </MenuGroup>
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={history.clearHistory}>
            Clear history
          </MenuItem>
        </DropdownMenu>
      )}
    </div>
  )
}
