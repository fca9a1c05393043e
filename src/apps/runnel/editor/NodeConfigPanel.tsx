import { Check, Pause, Trash, TriangleAlert, X } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { capitalize } from '#lib/text.ts'
import { getNodeType, isFilled, nodeSchemas } from '../model/nodeCatalogue.ts'
import type { RunnelNode } from '../model/workflow.ts'

interface NodeConfigPanelProps {
  node: RunnelNode
  /**
   * Decides both the wording of the footer button and its pressed state; the parent owns the flag.
   */
  hasBreakpoint: boolean
  onBreakpoint: () => void
  /** The key "__label" stands for the node's own name. */
  onUpdateConfig: (values: Record<string, string>) => void
  onDelete: () => void
  onClose: () => void
}

/** Names a node and fills in its settings. */
export function NodeConfigPanel({
  node,
  hasBreakpoint,
  onBreakpoint,
  onUpdateConfig,
  onDelete,
  onClose,
}: NodeConfigPanelProps) {
  // May be undefined for a type that the catalogue does not have, which is why its later uses have
  // fallbacks.
  const type = getNodeType(node.type)
  // The default configuration decides which fields exist and in which order. A key that is only in
  // `node.config` gets no input here.
  const fields = Object.keys(type?.defaultConfig ?? {})
  // Counts by the default keys, so extra keys in the node's configuration cannot push the share
  // above 100%.
  const filled = fields.filter((field) => isFilled(node.config[field])).length
  // With 2 of 3 fields filled this is Math.round(66.7) = 67. Without fields it is 100, because 0 /
  // 0 would give NaN.
  const percent = fields.length ? Math.round((filled / fields.length) * 100) : 100
  const schema = nodeSchemas[node.type]
  return (
    <aside
      aria-label={`Settings of ${node.label}`}
      className="flex w-80 shrink-0 flex-col border-l bg-card"
    >
      <header className="flex items-center gap-2.5 border-b p-3">
        <span
          aria-hidden
          className={cn(
            'flex size-9 items-center justify-center rounded-md',
            type?.bgColor ?? 'bg-muted',
          )}
        >
          {type?.icon ?? '▫️'}
        </span>
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-medium">{node.label}</h2>
          <p className="text-muted-foreground text-xs">{capitalize(type?.category ?? 'node')}</p>
        </div>
        <IconButton icon={X} size="icon-sm" label="Close" onClick={onClose} />
      </header>
      {fields.length > 0 && (
        <div className="border-b px-3 py-2 text-xs">
          <p className="mb-1 flex items-center gap-1.5">
            {percent === 100 ? (
              <>
                <Check aria-hidden className="size-3.5 text-success" /> All fields configured
              </>
            ) : (
              <>
                <TriangleAlert aria-hidden className="size-3.5 text-warning" />
                {filled}/{fields.length} required fields
              </>
            )}
            <span className="ml-auto tabular-nums">{percent}%</span>
          </p>
          <Bar
            fraction={percent / 100}
            color={percent === 100 ? 'var(--success)' : 'var(--warning)'}
          />
        </div>
      )}
      <div className="flex flex-1 flex-col gap-4 overflow-y-auto p-3">
        <Field label="Label">
          <Input value={node.label} onValueChange={(text) => onUpdateConfig({ __label: text })} />
        </Field>
        {fields.length > 0 && <h3 className="font-medium">Configuration</h3>}
        {fields.map((field) => {
          // A setting not stored yet shows as empty text, which keeps the input controlled from
          // its first render.
          const value = node.config[field] ?? ''
          // Sends just the changed key, for example { message: 'Hi' }. The receiver must merge it
          // into the other settings, not replace them with it.
          const change = (text: string) => onUpdateConfig({ [field]: text })
          return (
            <Field key={field} label={capitalize(field)}>
              {['body', 'message', 'condition'].includes(field) ? (
                <Textarea value={value} onChange={(event) => change(event.target.value)} />
              ) : (
                <Input value={value} onValueChange={change} />
              )}
            </Field>
          )
        })}
        {schema && (
          <>
            <h3 className="font-medium">Data Schema</h3>
            <SchemaSection type="input" data={schema.input} />
            <SchemaSection type="output" data={schema.output} />
          </>
        )}
      </div>
      <footer className="flex gap-2 border-t p-3">
        <Button variant="outline" size="sm" aria-pressed={hasBreakpoint} onClick={onBreakpoint}>
          <Pause aria-hidden /> {hasBreakpoint ? 'Remove breakpoint' : 'Breakpoint'}
        </Button>
        <Button variant="destructive" size="sm" className="ml-auto" onClick={onDelete}>
          <Trash aria-hidden /> Delete Node
        </Button>
      </footer>
    </aside>
  )
}

/**
 * Lists field names with their descriptions in a fold that starts closed. `type` only feeds the
 * heading: 'input' becomes "Input Schema".
 */
function SchemaSection({ type, data }: { type: 'input' | 'output'; data: Record<string, string> }) {
  const entries = Object.entries(data)
  // An empty schema leaves out the whole fold, so nobody opens one with "0 fields".
  if (entries.length === 0) return null
  return (
    <details className="rounded-md border px-3 py-2">
      <summary className="cursor-pointer">
        {capitalize(type)} Schema
        <span className="float-right text-muted-foreground text-xs">{entries.length} fields</span>
      </summary>
      <dl className="mt-2 flex flex-col gap-1 text-xs">
        {entries.map(([name, text]) => (
          <div key={name} className="flex justify-between gap-3">
            <dt className="font-mono">{name}</dt>
            <dd className="text-muted-foreground">{text}</dd>
          </div>
        ))}
      </dl>
    </details>
  )
}
