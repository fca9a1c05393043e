/*
 * Puts the editor together: the toolbar, the canvas, the settings of a selected node, the log of
 * test runs and the dialogs. `useWorkflowEditor` holds the workflows and the selection,
 * `useWorkflowSimulation` holds the test run, and both are handed down so that all parts act on
 * the same state. Toolbar buttons, shortcuts and canvas events end in calls to these two. What is
 * kept here is only what is open at the moment: the search, the dialog for new nodes and the
 * question for a name.
 */
import {
  AlignHorizontalDistributeCenter,
  AlignHorizontalJustifyCenter,
  AlignVerticalDistributeCenter,
  AlignVerticalJustifyCenter,
  Group,
  Network,
  Play,
  Plus,
  Redo2,
  StepForward,
  StickyNote,
  Trash,
  TriangleAlert,
  Undo2,
  Workflow,
} from 'lucide-react'
import { useRef, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { validateWorkflow } from '../model/graph.ts'
import { DataPreviewPanel } from '../simulation/DataPreviewPanel.tsx'
import { ExecutionLog } from '../simulation/ExecutionLog.tsx'
import { useWorkflowSimulation } from '../simulation/useWorkflowSimulation.ts'
import { useDrawings } from '../useDrawings.ts'
import { AddNodeDialog } from './AddNodeDialog.tsx'
import { NodeConfigPanel } from './NodeConfigPanel.tsx'
import { useEditorKeys } from './useEditorKeys.ts'
import { useWorkflowEditor } from './useWorkflowEditor.ts'
import { WorkflowCanvas } from './WorkflowCanvas.tsx'

/**
 * The modes are what `editor.align` takes, and `as const` keeps them as exact literals instead of
 * plain strings. The icons are named after the axis that gets lined up, so a row has the vertical
 * one.
 */
const alignments = [
  { mode: 'horizontal', label: 'In one row', icon: AlignVerticalJustifyCenter },
  { mode: 'vertical', label: 'In one column', icon: AlignHorizontalJustifyCenter },
  { mode: 'distribute-h', label: 'Spread across', icon: AlignHorizontalDistributeCenter },
  { mode: 'distribute-v', label: 'Spread down', icon: AlignVerticalDistributeCenter },
] as const

/** What gets a name, and the one that it has. */
interface Asked {
  title: string
  /**
   * The name at the moment of asking, used as the first content of the field.
   */
  text: string
  /**
   * Gets the trimmed text, which may be empty. Each caller decides what an empty one means.
   */
  save: (text: string) => void
}

/** Draws a workflow and tries it out. */
export default function WorkflowEditor() {
  const editor = useWorkflowEditor()
  const { workflows, active, selected, setSelected, connectingFrom, setConnectingFrom } = editor
  const { animateConnections } = useDrawings()
  // Also called while there is no active workflow, since hooks must run in the same order on every
  // render.
  const simulation = useWorkflowSimulation(active)
  const [isAdding, setAdding] = useState(false)
  // Undefined means that the search is closed, and an empty string that it is open without a word
  // yet. The two must not be mixed up in a truth test.
  const [search, setSearch] = useState<string>()
  // One dialog serves workflows, lines and groups; whoever opens it supplies the title, the text
  // and what to do on saving.
  const [asked, setAsked] = useState<Asked>()
  const field = useRef<HTMLInputElement>(null)
  const [chosen] = selected
  // Settings appear for exactly one selected node. With none or several there is nothing to show,
  // and the panel goes away.
  const shown = selected.size === 1 ? active?.nodes.find(({ id }) => id === chosen) : undefined

  useEditorKeys({
    search: () => {
      // The same shortcut opens and closes. The field exists only after the next render, so the
      // focus waits 50 ms for it.
      setSearch(search === undefined ? '' : undefined)
      if (search === undefined) setTimeout(() => field.current?.focus(), 50)
    },
    // Only shows a message; this shortcut stores nothing itself.
    save: () => void toast.success('Everything is kept on this device'),
    undo: editor.undo,
    redo: editor.redo,
    copy: () => editor.copy(selected),
    paste: editor.paste,
    // Works on a single selected node, unlike copying, which takes the whole selection.
    duplicate: () => shown && editor.duplicate(shown.id),
    // Without an active workflow this is new Set(undefined), an empty set.
    selectAll: () => setSelected(new Set(active?.nodes.map(({ id }) => id))),
    remove: () => selected.size > 0 && editor.removeNodes(selected),
    escape: () => {
      // Closes one thing per press: first the search, then a line that was begun, and only then
      // the selection.
      if (search !== undefined) setSearch(undefined)
      else if (connectingFrom) setConnectingFrom(undefined)
      else setSelected(new Set())
    },
  })

  // Has to stay below the hooks above, as a return before them would change how many run. Past
  // this point `active` is certain to exist.
  if (!active) {
    return (
      <EmptyState
        icon={Workflow}
        title="No workflows yet"
        description="Draw what should happen, step by step, and try it out."
        actionLabel="Draw the first one"
        onAction={() => editor.addWorkflow()}
      />
    )
  }

  // Computed on every render, so the count in the toolbar follows each edit.
  const issues = validateWorkflow(active.nodes, active.connections)
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${active.name}”?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    // The id belongs to the workflow named in the question, even if another one is opened before
    // the answer comes.
    if (agreed) editor.removeWorkflow(active.id)
  }
  // Where new nodes go: 300 to the right of the rightmost one, at the height of the last in the
  // list. Nodes at x 100 and 400 give 700, and an empty drawing gives (100, 260). New notes use
  // the same spot, moved 300 back and 120 down.
  const beside = {
    x: Math.max(100, ...active.nodes.map(({ position }) => position.x + 300)),
    y: active.nodes.at(-1)?.position.y ?? 260,
  }

  return (
    <div className="flex h-full flex-col">
      <div className="flex flex-wrap items-center gap-1.5 border-b px-3 py-2">
        <Select
          aria-label="Workflow"
          className="w-56"
          value={active.id}
          onValueChange={editor.open}
          options={workflows.map(({ id, name }) => ({ value: id, label: name }))}
        />
        <Button
          variant="ghost"
          size="sm"
          onClick={() =>
            setAsked({
              title: 'Rename the workflow',
              text: active.name,
              // An empty name is ignored, so the workflow keeps the one it has.
              save: (name) => name && editor.updateWorkflow({ name }),
            })
          }
        >
          Rename
        </Button>
        <IconButton icon={Plus} label="New workflow" onClick={() => editor.addWorkflow()} />
        <IconButton icon={Trash} label="Delete this workflow" onClick={remove} />
        <span aria-hidden className="mx-1 h-5 w-px bg-border" />
        <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
          <Plus aria-hidden /> Add Node
        </Button>
        <IconButton icon={Undo2} label="Undo" disabled={!editor.canUndo} onClick={editor.undo} />
        <IconButton icon={Redo2} label="Redo" disabled={!editor.canRedo} onClick={editor.redo} />
        <IconButton icon={Network} label="Arrange the nodes" onClick={editor.layOut} />
        <DropdownMenu trigger={<IconButton icon={AlignHorizontalDistributeCenter} label="Align" />}>
          {alignments.map(({ mode, label, icon }) => (
            <MenuItem key={mode} icon={icon} onClick={() => editor.align(mode, selected)}>
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
        <IconButton
          icon={Group}
          label="Group the selection"
          onClick={() => editor.group(selected)}
        />
        <IconButton
          icon={StickyNote}
          label="Add a note"
          onClick={() => editor.addNote({ x: beside.x - 300, y: beside.y + 120 })}
        />
        {search !== undefined && (
          <SearchField ref={field} label="Find a node" value={search} onValueChange={setSearch} />
        )}
        <span className="ml-auto flex items-center gap-2">
          {issues.length > 0 && (
            <Popover
              align="end"
              title="To look at"
              trigger={
                <Button variant="ghost" size="sm">
                  <TriangleAlert aria-hidden className="text-warning" /> {issues.length}
                </Button>
              }
            >
              <ul className="flex max-w-xs flex-col gap-1">
                {issues.map(({ nodeId, message }) => (
                  <li key={`${nodeId} ${message}`}>
                    <button
                      type="button"
                      className="text-left hover:underline"
                      onClick={() => nodeId && setSelected(new Set([nodeId]))}
                    >
                      {message}
                    </button>
                  </li>
                ))}
              </ul>
            </Popover>
          )}
          <Badge tone="outline">A drawing: it never runs by itself</Badge>
          {simulation.simPaused ? (
            <Button size="sm" onClick={simulation.resumeSim}>
              <StepForward aria-hidden /> Resume
            </Button>
          ) : (
            <Button
              size="sm"
              disabled={simulation.simRunning || active.nodes.length === 0}
              onClick={() => void simulation.runSimulation()}
            >
              <Play aria-hidden /> Test run
            </Button>
          )}
        </span>
      </div>
      <div className="flex min-h-0 flex-1">
        <WorkflowCanvas
          workflow={active}
          editor={editor}
          simulation={simulation}
          animateConnections={animateConnections}
          search={search ?? ''}
          onLabelConnection={(id) => {
            // Found when the dialog opens; a line without a label starts with an empty field.
            const line = active.connections.find((each) => each.id === id)
            setAsked({
              title: 'Label the line',
              text: line?.label ?? '',
              // Passes an empty text on as well, unlike the names of workflows and groups.
              save: (label) => editor.labelConnection(id, label),
            })
          }}
          onRenameGroup={(id) =>
            setAsked({
              title: 'Rename the group',
              text: active.groups?.find((each) => each.id === id)?.name ?? '',
              // The group keeps its name when the field is left empty.
              save: (name) => name && editor.renameGroup(id, name),
            })
          }
        />
        {shown && (
          <NodeConfigPanel
            key={shown.id}
            node={shown}
            hasBreakpoint={simulation.breakpoints.has(shown.id)}
            onBreakpoint={() => simulation.toggleBreakpoint(shown.id)}
            onUpdateConfig={(values) => editor.configure(shown.id, values)}
            onDelete={() => editor.removeNodes(new Set([shown.id]))}
            onClose={() => setSelected(new Set())}
          />
        )}
      </div>
      {simulation.showDataPreview && <DataPreviewPanel workflow={active} simulation={simulation} />}
      <ExecutionLog
        entries={simulation.execLog}
        isRunning={simulation.simRunning}
        isPaused={simulation.simPaused}
        onClear={simulation.clearExecLog}
      />
      {isAdding && (
        <AddNodeDialog
          onAddNode={(type) => {
            // Adds the node without a source, so no connection is asked for, in contrast to the
            // suggestions on the canvas.
            editor.addNode(type, beside)
            setAdding(false)
          }}
          onClose={() => setAdding(false)}
        />
      )}
      {asked && <NameDialog {...asked} onClose={() => setAsked(undefined)} />}
    </div>
  )
}

/**
 * Asks for one text and hands it to `save` without the spaces around it.
 */
function NameDialog({ title, text, save, onClose }: Asked & { onClose: () => void }) {
  // Takes `text` only when the dialog appears. Closing sets `asked` to undefined, which removes
  // the dialog, so the next question starts with its own text. Swapping one question for another
  // without closing would keep what was typed.
  const [typed, setTyped] = useState(text)
  return (
    <FormDialog
      size="sm"
      title={title}
      submitLabel="Save"
      onSubmit={async () => save(typed.trim())}
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={typed} onValueChange={setTyped} />
      </Field>
    </FormDialog>
  )
}
