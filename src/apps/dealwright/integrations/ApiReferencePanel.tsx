/*
 * Documents the API from apiActionReference, the same list that supplies the permissions of new
 * keys. The name of the chosen action is the one piece of state: the description, the fields and
 * the curl example are worked out from it on each render. The stages follow with their ids, which
 * people need when they write requests.
 */
import { useState } from 'react'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { apiActionReference } from '#lib/deals/apiActions.ts'
import { useCrm } from '../records/crm.ts'
import { endpoints } from './apiKeys.ts'
import { SectionFrame } from './cards.tsx'

/** The marks of request methods. */
const requestMethodStyles = {
  GET: 'border border-green-600/30 bg-green-600/10 text-green-700 dark:text-green-400',
  POST: 'border border-blue-600/30 bg-blue-600/10 text-blue-700 dark:text-blue-400',
  PATCH: 'border border-amber-600/30 bg-amber-600/10 text-amber-700 dark:text-amber-400',
} as const

/**
 * The name is limited to the keys of the styles above, so a method without a style doesn't
 * compile.
 */
const Method = ({ name }: { name: keyof typeof requestMethodStyles }) => (
  <span className={cn('rounded-sm px-1.5 py-0.5 font-medium text-2xs', requestMethodStyles[name])}>
    {name}
  </span>
)

/** What programs can ask for, with an example of each. */
export function ApiReferencePanel() {
  // The stages span several pipelines, so each is listed behind the name of its own pipeline. Two
  // stages with the same name can then be told apart.
  const { allStages, pipelines } = useCrm()
  // The first action is open at the start. The assertion relies on the reference having at least
  // one entry.
  const [chosen, setChosen] = useState(apiActionReference[0]!.action)
  // One address serves all actions, since the action is named in the body. The curl example gives
  // no method because curl sends a POST by itself when it has -d.
  const { api } = endpoints()
  // Always found as long as chosen is set from the names in this same list, as the buttons below
  // do. Its required and optional fields are merged into one list further down, required ones
  // first, each carrying a flag for the badge.
  const guide = apiActionReference.find(({ action }) => action === chosen)!
  // The action comes first and the fields of its example follow, so an example with a field called
  // action would replace the name. The result is put between single quotes in the curl command, so
  // examples must do without apostrophes, which would end the quoted text early in a shell.
  const example = JSON.stringify({ action: guide.action, ...guide.example }, null, 2)
  return (
    <SectionFrame
      title="API reference"
      description="Requests are JSON, with the key as “Authorization: Bearer …”. What they change has the same effects as a press here."
    >
      <Card className="flex flex-col gap-2">
        <p className="flex items-center gap-2">
          <Method name="POST" />
          <span className="font-medium">All actions</span>
        </p>
        <CopyField label="the address" value={api} />
      </Card>
      <div className="grid grid-cols-1 gap-4 md:grid-cols-[12rem_1fr]">
        <ul className="flex flex-col gap-1">
          {apiActionReference.map(({ action }) => (
            <li key={action}>
              <button
                type="button"
                aria-current={action === chosen}
                onClick={() => setChosen(action)}
                className={cn(
                  'w-full rounded-md px-2 py-1.5 text-left font-mono text-xs hover:bg-accent',
                  action === chosen && 'bg-accent font-medium',
                )}
              >
                {action}
              </button>
            </li>
          ))}
        </ul>
        <Card className="flex min-w-0 flex-col gap-3">
          <p className="font-medium">{guide.description}</p>
          <ul className="divide-y">
            {[
              ...guide.required.map((field) => ({ ...field, isRequired: true })),
              ...guide.optional.map((field) => ({ ...field, isRequired: false })),
            ].map(({ name, type, description, isRequired }) => (
              <li key={name} className="flex items-center gap-3 py-1.5">
                <code className="w-40 shrink-0 font-mono text-xs">{name}</code>
                <span className="w-16 text-muted-foreground text-xs">{type}</span>
                <span className="min-w-0 flex-1">{description}</span>
                {isRequired && <Badge tone="primary">Required</Badge>}
              </li>
            ))}
          </ul>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
          <pre tabIndex={0} className="overflow-x-auto rounded-md bg-accent p-3 font-mono text-xs">
            {`curl ${api} \\\n  -H "Authorization: Bearer YOUR_KEY" \\\n  -d '${example}'`}
          </pre>
          <p className="text-muted-foreground text-xs">
            400 or 422: something is missing or can’t be read. 401: the key is unknown or has
            expired. 403: it may not do this. 404: it opens no such record. 429: too many requests.
          </p>
        </Card>
      </div>
      <Card className="flex flex-col gap-2">
        <p className="font-medium">Your stages</p>
        <ul className="divide-y">
          {allStages.map(({ id, name, pipelineId }) => (
            <li key={id} className="flex items-center gap-3 py-1">
              <span className="flex-1 truncate">
                {pipelines.find((each) => each.id === pipelineId)?.name} › {name}
              </span>
              <code className="select-all font-mono text-xs">{id}</code>
            </li>
          ))}
        </ul>
      </Card>
    </SectionFrame>
  )
}
