import { Lock, LockOpen, Palette, UserLock } from 'lucide-react'
import { Select } from '#core/ui/Select.tsx'
import { marginOptions, pageSizeOptions, watermarks } from '../editor/pageGeometry.ts'
import type { ToolbarActions } from '../frame/uiState.ts'
import type { PageSetup } from '../records/documents.ts'
import { RibbonButton, RibbonSeparator } from './RibbonButton.tsx'

interface DesignRibbonProps {
  setup: PageSetup
  canEdit: boolean
  /** Then the record says who may read and write it. */
  isOfRecord: boolean
  onChange: (changes: Partial<PageSetup>) => void
  actions: Pick<ToolbarActions, 'onToggleBranding'>
}

/** The page: its size and margins, what stands across it, and whether it can be written on. */
export function DesignRibbon({ setup, canEdit, isOfRecord, onChange, actions }: DesignRibbonProps) {
  return (
    <>
      <span aria-hidden className="pl-1 text-muted-foreground">
        Margins:
      </span>
      <Select
        size="sm"
        aria-label="Margins"
        className="w-24"
        disabled={!canEdit}
        value={setup.margin_size}
        onValueChange={(margin_size) => onChange({ margin_size })}
        options={marginOptions}
      />
      <span aria-hidden className="pl-2 text-muted-foreground">
        Size:
      </span>
      <Select
        size="sm"
        aria-label="Size"
        className="w-22"
        disabled={!canEdit}
        value={setup.page_size}
        onValueChange={(page_size) => onChange({ page_size })}
        options={pageSizeOptions}
      />
      <RibbonSeparator />
      <Select
        size="sm"
        aria-label="Watermark"
        className="w-36"
        disabled={!canEdit}
        value={setup.watermark ?? ''}
        onValueChange={(watermark) => onChange({ watermark: watermark || null })}
        options={watermarks}
      />
      <RibbonSeparator />
      {canEdit && !isOfRecord && (
        <RibbonButton
          icon={setup.is_locked ? Lock : LockOpen}
          label={setup.is_locked ? 'Locked' : 'Lock'}
          active={setup.is_locked}
          onClick={() => onChange({ is_locked: !setup.is_locked })}
        />
      )}
      {canEdit && !isOfRecord && (
        <RibbonButton
          icon={UserLock}
          label="About pay"
          help="Only its writer, those who sign or approve it, and whoever looks after pay read it."
          active={setup.is_personal}
          onClick={() => onChange({ is_personal: !setup.is_personal })}
        />
      )}
      <RibbonButton icon={Palette} label="Branding" onClick={actions.onToggleBranding} />
    </>
  )
}
