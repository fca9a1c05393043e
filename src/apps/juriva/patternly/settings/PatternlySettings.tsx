/*
 * Switches between the settings panels, with the tab's detail as the only state, so the choice
 * lives outside this component. The keys of parts give the order of the segments and their labels.
 */
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { NotificationPreferencesPanel } from './NotificationPreferencesPanel.tsx'
import { PublicLinks } from './PublicLinks.tsx'
import { VariableList } from './VariableList.tsx'
import { Webhooks } from './Webhooks.tsx'

const parts = {
  notifications: { label: 'Notifications', Part: NotificationPreferencesPanel },
  webhooks: { label: 'Webhooks', Part: Webhooks },
  links: { label: 'Public links', Part: PublicLinks },
  fields: { label: 'Fields', Part: VariableList },
}
type PartKey = keyof typeof parts

/** What holds for all templates of the workspace. */
export default function PatternlySettings({ detail, onShow }: LibraryTabProps) {
  const { isAdmin } = usePatternly()
  // Webhooks are offered to admins only.
  const keys = (Object.keys(parts) as PartKey[]).filter((key) => key !== 'webhooks' || isAdmin)
  // Looks among the allowed keys, so an unknown detail, none at all, or "webhooks" for somebody
  // who is no admin falls back to the notifications.
  const shown = keys.find((key) => key === detail) ?? 'notifications'
  const { Part } = parts[shown]
  return (
    <>
      <SegmentedControl
        label="Settings"
        value={shown}
        onValueChange={onShow}
        options={keys.map((value) => ({ value, label: parts[value].label }))}
      />
      <Part />
    </>
  )
}
