/*
 * Guards the moderation pages and switches between them. It first waits for the answer whether the
 * user is a curator, then shows either a refusal or a segmented control with the chosen part below
 * it. Which part is shown comes from the detail prop, and a choice goes out through onShow, so the
 * component keeps no state of its own for it.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldCheck } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { isCurator } from '../records/market.ts'
import { AbuseReports } from './AbuseReports.tsx'
import { CollectionsAdmin } from './CollectionsAdmin.tsx'
import { Curators } from './Curators.tsx'
import { PublishQueue } from './PublishQueue.tsx'

/**
 * The order here is the order of the segments. A new entry also widens PartKey and appears in the
 * control without further changes.
 */
const parts = {
  queue: { label: 'Publish queue', Part: PublishQueue },
  abuse: { label: 'Abuse reports', Part: AbuseReports },
  collections: { label: 'Collections', Part: CollectionsAdmin },
  curators: { label: 'Curators', Part: Curators },
}
type PartKey = keyof typeof parts

/** Where curators keep the marketplace clean. The database lets nobody else in. */
export default function ModerationConsole({ detail, onShow }: LibraryTabProps) {
  const { userId } = usePatternly()
  const { data } = useQuery(isCurator(userId))
  // Undefined means not answered yet, which must be kept apart from false; otherwise curators
  // would see the refusal flash up while the check runs.
  if (data === undefined) {
    return <p className="text-muted-foreground">Checking curator access…</p>
  }
  if (!data) {
    return (
      <EmptyState
        icon={ShieldCheck}
        title="Curator access required"
        description="The moderation console is restricted to designated marketplace curators and platform admins."
      />
    )
  }
  // A detail that names no part, such as an empty one, falls back to the queue, while “abuse”
  // opens the abuse reports.
  const shown: PartKey = detail in parts ? (detail as PartKey) : 'queue'
  const { Part } = parts[shown]
  return (
    <>
      <SegmentedControl
        label="Console"
        value={shown}
        onValueChange={onShow}
        options={(Object.keys(parts) as PartKey[]).map((value) => ({
          value,
          label: parts[value].label,
        }))}
      />
      <Part />
    </>
  )
}
