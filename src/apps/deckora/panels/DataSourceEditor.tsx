/*
 * Edits the items behind a generated diagram: its kind, its entries with their dates and figures,
 * and for a hierarchy a pasted list of names and managers. It keeps no copy of the source; each
 * edit builds a new one and hands it to `onChange`, and the owner passes the result back in. Only
 * the pasted text lives here until it is drawn. Changing the kind carries the items over as they
 * are.
 */
import { Plus, RefreshCw, Users, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  parseOrgChartCsv,
  type SmartArtDataSource,
  type SmartArtItem,
  smartArtKinds,
} from '../model/smartArt.ts'
import { DraftInput, FigureInput } from './ControlFields.tsx'

interface DataSourceEditorProps {
  source: SmartArtDataSource
  onChange: (source: SmartArtDataSource) => void
  onRefresh: () => void
}

/**
 * Only the first letter is raised for the label, so 'timeline' reads 'Timeline'; the value stays
 * as the model spells it.
 */
const kinds = smartArtKinds.map((value) => ({
  value,
  label: value[0]!.toUpperCase() + value.slice(1),
}))

/** What a diagram says, item by item. */
export function DataSourceEditor({ source, onChange, onRefresh }: DataSourceEditorProps) {
  const { type, items } = source
  // `undefined` means that the box for pasting is closed, and an empty string that it is open with
  // nothing in it yet. Tests must therefore compare with `undefined` and not go by truthiness.
  const [csv, setCsv] = useState<string>()
  // Of a tree, the items below the first one are written; they are what most have.
  const root = type === 'hierarchy' ? items[0] : undefined
  // A hierarchy whose first item has no `children` falls back to its top items, as the other kinds
  // do. The remove buttons are disabled at one shown item, so this list can't be emptied by them.
  const shown = root?.children ?? items
  // Puts an edited list back where `shown` took it from: under the root if that has children,
  // otherwise in place of all items. Any further top items after the root are kept, though they
  // aren't shown.
  const change = (next: readonly SmartArtItem[]) =>
    onChange({
      type,
      items: root?.children ? [{ ...root, children: next }, ...items.slice(1)] : next,
    })
  // Merges fields into one item by its position. It can add or replace a field but not take one
  // away, which is why the figure below has its own path.
  const changeItem = (at: number, fields: Partial<SmartArtItem>) =>
    change(shown.map((item, i) => (i === at ? { ...item, ...fields } : item)))
  return (
    <div className="flex flex-col gap-3">
      <Field label="Diagram">
        <Select
          options={kinds}
          value={type}
          onValueChange={(next) => onChange({ type: next, items })}
        />
      </Field>
      {root?.children && (
        <DraftInput
          aria-label="At the top"
          value={root.label}
          onChange={(label) => onChange({ type, items: [{ ...root, label }, ...items.slice(1)] })}
        />
      )}
      <ol className="flex flex-col gap-1.5">
        {shown.map((item, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: items have an order and no names of their own
          <li key={i} className="flex items-center gap-1">
            {type === 'timeline' && (
              <span className="w-20 shrink-0">
                <DraftInput
                  aria-label={`When, ${item.label}`}
                  placeholder="When"
                  value={item.date ?? ''}
                  onChange={(date) => changeItem(i, { date })}
                />
              </span>
            )}
            <DraftInput
              aria-label={`Item ${i + 1}`}
              value={item.label}
              onChange={(label) => changeItem(i, { label })}
            />
            {(type === 'funnel' || type === 'timeline') && (
              <span className="w-16 shrink-0">
                <FigureInput
                  aria-label={`Value, ${item.label}`}
                  placeholder="Value"
                  value={item.value}
                  onChange={(value) => {
                    // An emptied figure drops the `value` key altogether, so the item looks like
                    // one that never had a figure. With 5 typed, the item is copied with `value:
                    // 5` instead.
                    const { value: _, ...others } = item
                    const next = value === undefined ? others : { ...item, value }
                    change(shown.map((each, at) => (at === i ? next : each)))
                  }}
                />
              </span>
            )}
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove ${item.label}`}
              disabled={shown.length < 2}
              onClick={() => change(shown.toSpliced(i, 1))}
            />
          </li>
        ))}
      </ol>
      <div className="flex flex-wrap gap-2">
        <Button
          variant="outline"
          size="sm"
          onClick={() => change([...shown, { label: `Item ${shown.length + 1}` }])}
        >
          <Plus aria-hidden /> Item
        </Button>
        {type === 'hierarchy' && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => setCsv(csv === undefined ? '' : undefined)}
          >
            <Users aria-hidden /> From a list
          </Button>
        )}
        <Button variant="ghost" size="sm" onClick={onRefresh}>
          <RefreshCw aria-hidden /> Refresh
        </Button>
      </div>
      {csv !== undefined && (
        <Field
          label="Names and managers"
          help="The first line says which column is which: name, manager"
        >
          <Textarea
            rows={5}
            value={csv}
            onChange={({ target }) => setCsv(target.value)}
            placeholder={'name, manager\nAnn,\nBen, Ann'}
          />
          <Button
            size="sm"
            className="mt-2 self-start"
            disabled={parseOrgChartCsv(csv).length === 0}
            onClick={() => {
              // Replaces the whole tree, root included. The button is disabled while the text
              // yields no items, so an empty tree isn't drawn from here.
              onChange({ type, items: parseOrgChartCsv(csv) })
              setCsv(undefined)
            }}
          >
            Draw
          </Button>
        </Field>
      )}
    </div>
  )
}
