/*
 * Splits the frame's detail string into a matter id and a tab key, loads that matter, and draws
 * its header with the chosen tab's screen below. The outer component settles whether there is a
 * matter at all, so MatterFile can count on having one. The open tab is not held in state:
 * choosing one calls open with a new address, which returns through detail and selects the Screen.
 */
import { ChevronLeft, FileQuestionMark, Pencil, Trash2 } from 'lucide-react'
import { Suspense, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { toast } from '#core/ui/toast.tsx'
import { matterStatuses, practiceLabel } from '#lib/legal/practice.ts'
import { deleteMatter } from '../matters/deleteMatter.ts'
import { optionsOf } from '../parts/looks.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { hasUnbilledHours } from '../records/hours.ts'
import { type Matter, matters, useMatter } from '../records/matters.ts'
import { MatterDialog } from './MatterDialog.tsx'
import { matterTabs } from './matterTabs.ts'

/** A matter's file: everything about it is found here. The address says which one, and which part of it. */
export default function JurivaMatterDetail() {
  const { detail, open } = useFrame()
  // "m1/hours" gives the id "m1" and the tab "hours". "m1" alone leaves tab undefined, and an
  // empty detail gives an empty id, which ends at the missing notice.
  const [id, tab] = detail.split('/')
  const missing = (
    <EmptyState
      icon={FileQuestionMark}
      title="There is no such matter"
      description="It was deleted, or is not open to you."
      actionLabel="All matters"
      onAction={() => open('matters')}
    />
  )
  // Stands before the test of id because hooks must run in the same order on each render, so an
  // empty id reaches it too.
  const query = useMatter(id)
  // The key on MatterFile gives another matter a fresh instance. Without it, an edit dialog left
  // open would carry over with the former matter's values.
  return id ? (
    <QueryView
      query={query}
      failure="The matter could not be loaded."
      loading={<ListSkeleton items={6} showAvatar={false} />}
    >
      {(matter) => (matter ? <MatterFile key={id} matter={matter} tab={tab} /> : missing)}
    </QueryView>
  ) : (
    missing
  )
}

function MatterFile({ matter, tab }: { matter: Matter; tab: string | undefined }) {
  const { id, title, status, matter_number, client, practice_area } = matter
  const { open } = useFrame()
  const { canEdit } = useJuriva()
  const [isEditing, setEditing] = useState(false)
  // An absent or unknown key falls back to the first tab, so matterTabs must hold at least one.
  // Further down, current.key is used rather than tab, which keeps the marked tab and the screen
  // in step.
  const current = matterTabs.find(({ key }) => key === tab) ?? matterTabs[0]!
  const { Screen } = current
  const edit: Command = {
    id: 'matter.edit',
    label: 'Edit',
    icon: Pencil,
    available: canEdit,
    run: () => setEditing(true),
  }
  const remove: Command = {
    id: 'matter.delete',
    label: 'Delete matter',
    icon: Trash2,
    destructive: true,
    available: canEdit,
    // Leaves for the list only when deleteMatter answers with something truthy; otherwise the file
    // stays open.
    run: async () => {
      if (await deleteMatter(matter)) open('matters')
    },
  }
  useCommands([edit, remove])
  // The new status is stored before the hours are looked up, so the warning is a reminder and does
  // not hold up the closing. Other statuses skip the lookup.
  const changeStatus = async (next: string) => {
    await matters.update({ id, status: next })
    if (next === 'closed' && (await hasUnbilledHours(matter))) {
      toast.warning('Some hours of this matter are not billed yet', {
        action: { label: 'Show', onClick: () => open(`matter-detail/${id}/hours`) },
      })
    }
  }
  // The boundary is keyed by tab, so a screen that failed does not block the next one. It and
  // Suspense sit below the header, which stays usable while a screen loads or fails.
  return (
    <div className="flex min-w-0 flex-col gap-4">
      <PracticeMark />
      <header className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <IconButton
          icon={ChevronLeft}
          size="icon-sm"
          label="All matters"
          onClick={() => open('matters')}
        />
        <div className="min-w-0 flex-1 basis-60">
          <h2 className="truncate font-semibold text-base" title={title}>
            {title}
          </h2>
          <p className="truncate text-muted-foreground text-xs">
            {[matter_number, client, practiceLabel(practice_area)].filter(Boolean).join(' · ')}
          </p>
        </div>
        <Select
          aria-label="Status"
          className="w-36"
          value={status}
          options={optionsOf(matterStatuses)}
          onValueChange={(next) => void changeStatus(next)}
        />
        <CommandButton command={edit} size="sm" iconOnPhone />
        <CommandMenu commands={[remove]} label="More" />
      </header>
      <Tabs
        label="Parts of the file"
        tabs={matterTabs.map(({ key, label }) => ({ value: key, label }))}
        value={current.key}
        onValueChange={(key) => open(`matter-detail/${id}/${key}`)}
      />
      <AppErrorBoundary key={current.key}>
        <Suspense fallback={<ListSkeleton items={6} showAvatar={false} />}>
          <Screen matter={matter} />
        </Suspense>
      </AppErrorBoundary>
      {isEditing && <MatterDialog matter={matter} onClose={() => setEditing(false)} />}
    </div>
  )
}
