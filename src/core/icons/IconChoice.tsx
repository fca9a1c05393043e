/*
 * Lets the reader choose an icon by four tabs and passes the result on as one string, or null to
 * remove it. The opening tab is derived from the present icon. The search text is held here and
 * handed to the emoji and icon tabs, so it survives a change between them. Icons and Brand share a
 * component, but a key by tab gives each its own state.
 */
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { EmojiTab } from './EmojiTab.tsx'
import { IconTab } from './IconTab.tsx'
import { IconUploader } from './IconUploader.tsx'
import { CurrentIconImage } from './iconCells.tsx'
import { readNamedIcon } from './iconNames.ts'
import { parseStoredIconRef } from './storedIcons.ts'

/**
 * These strings are both the values and the visible labels of the control.
 */
const tabs = ['Emoji', 'Icons', 'Brand', 'Upload'] as const
type Tab = (typeof tabs)[number]

export interface IconChoiceProps {
  icon: string | null
  onChoose: (icon: string | null) => void
}

/**
 * The order decides: no icon opens Emoji, a named one Icons, a stored picture Upload, and whatever
 * is left counts as an emoji. Brand is not returned, so a named brand icon opens under Icons.
 */
const tabOf = (icon: string | null): Tab => {
  if (!icon) return 'Emoji'
  if (readNamedIcon(icon)) return 'Icons'
  return parseStoredIconRef(icon) ? 'Upload' : 'Emoji'
}

/** An emoji, an icon in a colour, or a picture of one's own. */
export default function IconChoice({ icon, onChoose }: IconChoiceProps) {
  // Read once on mounting; a later change of the icon doesn't move the reader to another tab.
  const [tab, setTab] = useState<Tab>(() => tabOf(icon))
  const [query, setQuery] = useState('')
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-1">
        <SegmentedControl
          label="Kind of icon"
          options={tabs.map((value) => ({ value, label: value }))}
          value={tab}
          onValueChange={setTab}
        />
        {icon && (
          <Button variant="ghost" onClick={() => onChoose(null)} className="ml-auto">
            Remove
          </Button>
        )}
      </div>
      {tab !== 'Upload' && (
        <SearchField
          autoFocus
          value={query}
          onValueChange={setQuery}
          label={tab === 'Emoji' ? 'Search emojis' : 'Search icons'}
          className="w-full"
        />
      )}
      {tab === 'Emoji' && <EmojiTab icon={icon} query={query} onChoose={onChoose} />}
      {(tab === 'Icons' || tab === 'Brand') && (
        <IconTab key={tab} query={query} isBrand={tab === 'Brand'} onChoose={onChoose} />
      )}
      {tab === 'Upload' && currentWorkspace && user && (
        <div className="flex flex-col gap-2">
          {parseStoredIconRef(icon) && (
            <div className="mx-auto size-16">
              <CurrentIconImage icon={icon!} />
            </div>
          )}
          <IconUploader
            workspaceId={currentWorkspace.id}
            purpose="icons"
            owner={user.id}
            onUploaded={onChoose}
          />
        </div>
      )}
    </div>
  )
}
