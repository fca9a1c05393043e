/*
 * Draws one table per feature category, with the company's own support level first and then a
 * column for each competitor. Features and competitors are separate records: a feature holds its
 * levels in a map keyed by competitor id, and the cell joins the two by that id. Adding a feature
 * and the menu on its row go through useEntryEditor, whereas a competitor's level is changed right
 * in its cell by SupportCell.
 */
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { partName } from '#lib/jsonParts.ts'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import {
  competitors,
  FEATURE_CATEGORY_LABELS,
  type FeatureComparison,
  features,
  SUPPORT_LEVELS,
  type SupportLevel,
} from './competitors.ts'

/**
 * A missing or unknown level is treated as none, so a competitor added after the feature needs no
 * entry in its map.
 */
const levelOf = (level: string | undefined) =>
  SUPPORT_LEVELS[level as SupportLevel] ?? SUPPORT_LEVELS.none

/** Feature by feature what the company has, and what its competitors have. */
export function FeatureMatrix() {
  // The scope picks which competitors are loaded; the round supplies the company name for the
  // first column.
  const { scopeId, activeRound } = useFundraiseState()
  const { rows: all } = competitors.records.useList(scopeId)
  // `dialog` is rendered outside the choice between empty state and tables, so it is there in both
  // cases. The add button in the heading appears only once there are rows, leaving the empty state
  // to stand alone.
  const { rows, add, menuOf, emptyState, dialog } = useEntryEditor(features)
  // Potential competitors are left out, and only the first eight of the rest get a column, which
  // bounds the width of the table. The levels of the others stay stored in the feature.
  const columns = all.filter(({ category }) => category !== 'potential').slice(0, 8)
  return (
    <Section
      title="Features side by side"
      actions={rows.length > 0 && add.available && <CommandButton command={add} />}
    >
      {rows.length === 0
        ? emptyState()
        : Object.entries(FEATURE_CATEGORY_LABELS).map(([category, { label }]) => {
            // Rows are grouped under the known categories in the order of the labels. A category
            // without features gets neither heading nor table.
            const own = rows.filter((row) => row.category === category)
            if (own.length === 0) return null
            return (
              <section key={category} className="flex flex-col gap-2">
                <GroupHeading>{label}</GroupHeading>
                <div className="relative overflow-x-auto rounded-lg border bg-card">
                  <table className="w-full">
                    <thead className="text-muted-foreground text-xs">
                      <tr className="border-b">
                        <th className="px-3 py-2 text-left font-normal">Feature</th>
                        <th className="px-3 py-2 font-medium text-foreground">
                          {activeRound.details.company || 'You'}
                        </th>
                        {columns.map(({ id, name }) => (
                          <th key={id} className="max-w-32 truncate px-3 py-2 font-normal">
                            {name}
                          </th>
                        ))}
                        <th className="w-10">
                          <span className="sr-only">Actions</span>
                        </th>
                      </tr>
                    </thead>
                    <tbody>
                      {own.map((row) => (
                        <tr key={row.id} className="border-b last:border-0">
                          <th className="px-3 py-1.5 text-left font-normal">{row.feature}</th>
                          <td className="px-3 py-1.5 text-center">
                            <Tooltip content={levelOf(row.own).label}>
                              <Mark level={row.own} />
                            </Tooltip>
                          </td>
                          {columns.map(({ id, name }) => (
                            <td key={id} className="px-3 py-1.5 text-center">
                              <SupportCell row={row} competitorId={id} competitor={name} />
                            </td>
                          ))}
                          <td>{menuOf(row)}</td>
                        </tr>
                      ))}
                    </tbody>
                  </table>
                </div>
              </section>
            )
          })}
      {dialog}
    </Section>
  )
}

/**
 * Dimmed when there is no level or it is none, so that real support stands out. The label on the
 * icon names the level for screen readers.
 */
function Mark({ level }: { level: string | undefined }) {
  const { icon: Icon, color, label } = levelOf(level)
  return (
    <span className={cn('inline-flex', color, !level || level === 'none' ? 'opacity-50' : '')}>
      <Icon aria-label={label} className="size-4" />
    </span>
  )
}

/**
 * The id finds and writes the level; the name only goes into the button's accessible label.
 */
interface SupportCellProps {
  row: FeatureComparison
  competitorId: string
  competitor: string
}

/** A press changes it. */
function SupportCell({ row, competitorId, competitor }: SupportCellProps) {
  const { canEdit } = useFundraiseState()
  // The map itself may be missing on a feature, and then the cell shows none.
  const level = row.competitors?.[competitorId]
  // Without the right to edit there is only the mark, with no button or menu around it.
  if (!canEdit) return <Mark level={level} />
  // The update names one part of the `competitors` map as its key instead of sending the whole
  // map. That key is computed at run time and unknown to the record type, hence the cast to never.
  // The call is not awaited: the cell shows whatever level the row holds when it next renders.
  return (
    <DropdownMenu
      align="center"
      trigger={
        <button
          type="button"
          aria-label={`${row.feature}, ${competitor}: ${levelOf(level).label}`}
          className="rounded-sm p-1 hover:bg-accent"
        >
          <Mark level={level} />
        </button>
      }
    >
      {(['full', 'partial', 'none'] as const).map((value) => (
        <MenuItem
          key={value}
          icon={SUPPORT_LEVELS[value].icon}
          onClick={() =>
            void features.records.update({
              id: row.id,
              // Alone, so that a colleague's other cells stay.
              [partName('competitors', competitorId)]: value,
            } as never)
          }
        >
          {SUPPORT_LEVELS[value].label}
        </MenuItem>
      ))}
    </DropdownMenu>
  )
}
