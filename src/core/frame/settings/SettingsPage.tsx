import { ChevronRight, Settings } from 'lucide-react'
import { AnimatePresence, MotionConfig, motion } from 'motion/react'
import { Suspense, useState } from 'react'
import { PanelLayout } from '#core/frame/PanelLayout.tsx'
import { useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { SettingsNav } from './SettingsNav.tsx'
import { type SettingsGroup, type SettingsPanel, searchPanels } from './settingsPanels.ts'

interface SettingsPageProps {
  /** What the list of panels is called. */
  label?: string
  /** In the empty search field. */
  placeholder?: string
  groups: readonly SettingsGroup[]
  /** Those that the user can open; the first one opens by itself. */
  panels: readonly SettingsPanel[]
  /** The panel asked for, as by the page's address. */
  panel?: string
  /** Told what the user chose in the list. */
  onPanelChange?: (key: string) => void
  /** The app's own way to find panels, best first. */
  search?: (query: string) => readonly { key: string }[]
}

/** An app's settings: its panels in groups, found by a word, with typed edits asked about. */
export default function SettingsPage({
  label,
  placeholder,
  groups,
  panels,
  panel,
  onPanelChange,
  search = (query) => searchPanels(panels, query),
}: SettingsPageProps) {
  const { isDirty, confirmLeave } = useUnsavedChanges()
  const [chosen, setChosen] = useState(panel)
  const [asked, setAsked] = useState(panel)
  if (panel !== asked) {
    setAsked(panel)
    if (panel) setChosen(panel)
  }

  const shown = panels.find(({ key }) => key === chosen) ?? panels[0]
  if (!shown) return null

  const select = async (key: string) => {
    if (key === shown.key || !(await confirmLeave())) return
    setChosen(key)
    onPanelChange?.(key)
  }

  const group = groups.find(({ key }) => key === shown.group)
  return (
    <PanelLayout
      label="All settings"
      nav={(close) => (
        <SettingsNav
          label={label}
          placeholder={placeholder}
          groups={groups}
          panels={panels}
          activeKey={shown.key}
          onSelect={(key) => {
            close()
            void select(key)
          }}
          search={search}
        />
      )}
    >
      <MotionConfig reducedMotion="user">
        <AnimatePresence mode="wait" initial={false}>
          <motion.div
            key={shown.key}
            initial={{ opacity: 0, y: 6 }}
            animate={{ opacity: 1, y: 0 }}
            exit={{ opacity: 0, y: -4 }}
            transition={{ duration: 0.18, ease: [0.32, 0.72, 0, 1] }}
            className="max-w-2xl"
          >
            <p className="flex items-center gap-1 text-muted-foreground text-xs">
              <Settings aria-hidden className="mr-0.5 size-3.5" />
              Settings
              {group && (
                <>
                  <ChevronRight aria-hidden className="size-3" />
                  {group.label}
                </>
              )}
              <ChevronRight aria-hidden className="size-3" />
              {shown.label}
            </p>
            <h2 className="mt-2 flex items-center gap-2 font-semibold text-xl">
              {shown.label}
              {isDirty && <Badge tone="warning">Unsaved</Badge>}
            </h2>
            <p className="text-muted-foreground">{shown.description}</p>
            <div className="mt-6">
              <Suspense fallback={<ListSkeleton items={4} showAvatar={false} />}>
                <shown.screen />
              </Suspense>
            </div>
          </motion.div>
        </AnimatePresence>
      </MotionConfig>
    </PanelLayout>
  )
}
