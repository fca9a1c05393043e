/*
 * Lists each field used in the sections once, with its label, its kind and whether it is required,
 * and opens a dialog to describe one. Descriptions come from the registry given by the parent,
 * while the stored rows decide which entry the dialog edits. A field that the product brings along
 * can't be edited here unless a row of the template or workspace replaces it.
 */
import { Braces, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { readRegistry } from '#lib/templates/fillTemplate.ts'
import { kindNames } from '../../parts/kindNames.ts'
import { variables } from '../../records/variables.ts'
import { VariableDialog } from '../../settings/VariableDialog.tsx'
import type { PanelProps } from '../ComposerPanel.tsx'

/** Those that the product brings along. */
const known = readRegistry([])

/** The fields that stand in the text. One that nobody knows yet is filled in as plain text. */
export function FieldsPanel({ template, text, registry }: PanelProps) {
  const workspaceId = template.workspace_id ?? ''
  const { rows } = variables.useList(workspaceId)
  // Holds three cases: undefined keeps the dialog closed, an empty string opens it for a new
  // field, and a key opens it for that field. This is why the dialog is tested against undefined
  // and not for truth.
  const [edited, setEdited] = useState<string>()
  // The Set drops repeats and keeps the order of first use: sections with [a, b] and [b, c] give
  // a, b, c.
  const used = [...new Set(text.sections.flatMap((section) => section.variables))]
  // The template's own row wins over the one for the whole workspace, which has a null
  // template_id. Rows of other templates are passed over.
  const ownOf = (key: string) =>
    rows.find((row) => row.key === key && row.template_id === template.id) ??
    rows.find((row) => row.key === key && row.template_id === null)
  return (
    <>
      {used.length === 0 ? (
        <EmptyHint
          icon={Braces}
          title="No fields yet"
          hint="Insert one into a section, or type its name in double braces."
        />
      ) : (
        <ul className="flex flex-col divide-y rounded-lg border">
          {used.map((key) => {
            const variable = registry[key]
            // Object.hasOwn keeps a key such as "toString" from counting as known through the
            // prototype.
            const isFixed = Object.hasOwn(known, key) && !ownOf(key)
            return (
              <li key={key} className="flex items-center gap-2 px-3 py-2">
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{variable?.label ?? key}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    {variable ? kindNames[variable.variable_type] : 'Nobody described it yet'}
                    {variable?.validation?.required && ' · required'}
                  </p>
                </div>
                {!variable && <Badge tone="warning">New</Badge>}
                {isFixed ? (
                  <Badge>Standard</Badge>
                ) : (
                  <IconButton
                    icon={Pencil}
                    size="icon-sm"
                    label={`Describe ${key}`}
                    onClick={() => setEdited(key)}
                  />
                )}
              </li>
            )
          })}
        </ul>
      )}
      <Button variant="outline" size="sm" className="self-start" onClick={() => setEdited('')}>
        <Plus aria-hidden /> New field
      </Button>
      {edited !== undefined && (
        <VariableDialog
          workspaceId={workspaceId}
          templateId={template.id}
          startsAs={edited}
          variable={edited ? ownOf(edited) : undefined}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
