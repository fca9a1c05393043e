/*
 * Holds the editor's state and the actions that change workflows. Nearly every change runs through
 * edit, which rewrites the active workflow, and then commit, which stores the previous list for
 * undo and hands the new one to useDrawings. Undo and redo swap whole lists between two stacks.
 * Selection, the open workflow and a half-drawn connection are local state and no part of the
 * history. The actions read the present drawing through latest and a ref, so they need not be
 * rebuilt when it changes.
 */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { type Alignment, alignNodes, autoLayoutWorkflow } from '../model/graph.ts'
import { getNodeType, isComplete } from '../model/nodeCatalogue.ts'
import type {
  Point,
  RunnelConnection,
  RunnelNode,
  RunnelNote,
  RunnelWorkflow,
} from '../model/workflow.ts'
import { newWorkflow, useDrawings } from '../useDrawings.ts'

const longestHistory = 100
const newId = (start: string) => `${start}${crypto.randomUUID().slice(0, 8)}`

/**
 * A part of a drawing that can stand alone: insert relies on both ends of each connection being
 * among the nodes.
 */
interface Clipboard {
  nodes: RunnelNode[]
  connections: RunnelConnection[]
}
/**
 * Kept outside the hook, so what was copied can be pasted into another workflow and outlasts the
 * component.
 */
let clipboard: Clipboard | undefined

/** The workflows with everything that changes them, each change to be taken back. */
export function useWorkflowEditor() {
  const { workflows, change, latest } = useDrawings()
  const [activeId, setActiveId] = useState(workflows[0]?.id)
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [connectingFrom, setConnectingFrom] = useState<string>()
  const [undone, setUndone] = useState<{ past: RunnelWorkflow[][]; future: RunnelWorkflow[][] }>({
    past: [],
    future: [],
  })
  // If the chosen id is gone, for instance after its workflow was removed, the first workflow
  // takes over. With no workflows this is undefined.
  const active = workflows.find(({ id }) => id === activeId) ?? workflows[0]
  // Lets the memoized actions find the active workflow without depending on it.
  const current = useRef(active?.id)
  useLayoutEffect(() => {
    current.current = active?.id
  })

  /** The field that is being typed in: all its letters are taken back together. */
  const typingIn = useRef<string>(undefined)

  // Takes the full next list and records the one before it. A field names an ongoing edit:
  // successive commits with the same field add no new undo step, and a commit without one ends the
  // run.
  const commit = useCallback(
    (next: RunnelWorkflow[], field?: string) => {
      const before = latest().workflows
      const goesOn = field !== undefined && field === typingIn.current
      typingIn.current = field
      // slice(-99) keeps the newest 99 entries, and the list before this change makes 100. Any new
      // change empties the redo stack, as its entries followed from a state that has been left.
      setUndone(({ past }) => ({
        past: goesOn ? past : [...past.slice(1 - longestHistory), before],
        future: [],
      }))
      change({ workflows: next })
    },
    [change, latest],
  )
  // Merges what update returns into the active workflow and stamps the time. Other workflows keep
  // their identity. If no workflow matches the current id, the list is still committed, which is
  // why some actions ask activeNow first.
  const edit = useCallback(
    (update: (workflow: RunnelWorkflow) => Partial<RunnelWorkflow>, field?: string) => {
      const updated_at = new Date().toISOString()
      commit(
        latest().workflows.map((workflow) =>
          workflow.id === current.current
            ? { ...workflow, ...update(workflow), updated_at }
            : workflow,
        ),
        field,
      )
    },
    [commit, latest],
  )

  const actions = useMemo(() => {
    // Connections and group memberships go in the same edit, so nothing points to a removed node
    // and one undo brings all of it back. A group left empty stays.
    const removeNodes = (ids: ReadonlySet<string>) => {
      edit(({ nodes, connections, groups = [] }) => ({
        nodes: nodes.filter(({ id }) => !ids.has(id)),
        connections: connections.filter(
          ({ sourceId, targetId }) => !ids.has(sourceId) && !ids.has(targetId),
        ),
        groups: groups.map((group) => ({
          ...group,
          nodeIds: group.nodeIds.filter((id) => !ids.has(id)),
        })),
      }))
      setSelected(new Set())
    }
    // Pastes with fresh ids, so the same part can be inserted many times. Connections are
    // rewritten through the id map, and a node from (100, 260) lands at (140, 300) to keep it from
    // hiding its source. The new nodes become the selection.
    const insert = ({ nodes, connections }: Clipboard) => {
      const ids = new Map(nodes.map(({ id }) => [id, newId('n')]))
      edit((workflow) => ({
        nodes: [
          ...workflow.nodes,
          ...nodes.map((node) => ({
            ...node,
            id: ids.get(node.id)!,
            position: { x: node.position.x + 40, y: node.position.y + 40 },
          })),
        ],
        connections: [
          ...workflow.connections,
          ...connections.map((line) => ({
            ...line,
            id: newId('c'),
            sourceId: ids.get(line.sourceId)!,
            targetId: ids.get(line.targetId)!,
          })),
        ],
      }))
      setSelected(new Set(ids.values()))
    }
    // Connections with only one end inside are dropped, which is what lets insert look up both
    // ends without a check.
    const partOf = (workflow: RunnelWorkflow, ids: ReadonlySet<string>): Clipboard => ({
      nodes: workflow.nodes.filter(({ id }) => ids.has(id)),
      connections: workflow.connections.filter(
        ({ sourceId, targetId }) => ids.has(sourceId) && ids.has(targetId),
      ),
    })
    const activeNow = () => latest().workflows.find(({ id }) => id === current.current)

    return {
      removeNodes,
      addNode(type: string, position: Point, from?: string) {
        const known = getNodeType(type)
        // A copy, so that nodes of the same type don't share the catalogue's own object.
        const config = { ...known?.defaultConfig }
        const id = newId('n')
        const node = { id, type, label: known?.label ?? 'Node', position, config }
        // Node and connection come in one edit, hence one undo step. A schedule starts with an
        // empty cron and so is not configured, while a loop has no fields and is configured at
        // once.
        edit(({ nodes, connections }) => ({
          nodes: [...nodes, { ...node, isConfigured: isComplete(node) }],
          connections: from
            ? [...connections, { id: newId('c'), sourceId: from, targetId: id }]
            : connections,
        }))
        setSelected(new Set([id]))
        setConnectingFrom(undefined)
      },
      connect(sourceId: string, targetId: string) {
        // Cleared before the checks, so a refused connection also ends the connecting. Refused are
        // a node to itself and a second line in the same direction; the opposite direction is
        // allowed.
        setConnectingFrom(undefined)
        const known = activeNow()?.connections ?? []
        if (
          sourceId === targetId ||
          known.some((line) => line.sourceId === sourceId && line.targetId === targetId)
        )
          return
        edit(({ connections }) => ({
          connections: [...connections, { id: newId('c'), sourceId, targetId }],
        }))
      },
      disconnect: (id: string) =>
        edit(({ connections }) => ({ connections: connections.filter((line) => line.id !== id) })),
      // An empty text takes the label away instead of storing an empty one.
      labelConnection: (id: string, label: string) =>
        edit(({ connections }) => ({
          connections: connections.map((line) =>
            line.id === id ? { ...line, label: label || undefined } : line,
          ),
        })),
      // The point is a distance, not a place, so the chosen nodes keep their arrangement. Each
      // call is an undo step of its own.
      moveNodes: (ids: ReadonlySet<string>, by: Point) =>
        edit(({ nodes }) => ({
          nodes: nodes.map((node) =>
            ids.has(node.id)
              ? { ...node, position: { x: node.position.x + by.x, y: node.position.y + by.y } }
              : node,
          ),
        })),
      /** The key "__label" names the node; every other one is a field of its settings. */
      configure: (id: string, values: Record<string, string>) =>
        edit(
          ({ nodes }) => ({
            nodes: nodes.map((node) => {
              if (node.id !== id) return node
              // The label is taken out so that it doesn't end up in the settings; without it the
              // node keeps its name. The edit's field joins the node id and the keys, so typing in
              // "subject" and then in "body" makes two undo steps.
              const { __label: label = node.label, ...fields } = values
              const next = { ...node, label, config: { ...node.config, ...fields } }
              // Worked out from the merged settings, so that the flag follows every change,
              // including a field being emptied.
              return { ...next, isConfigured: isComplete(next) }
            }),
          }),
          `${id} ${Object.keys(values)}`,
        ),
      layOut: () =>
        edit(({ nodes, connections }) => ({ nodes: autoLayoutWorkflow(nodes, connections) })),
      align(mode: Alignment, ids: ReadonlySet<string>) {
        if (!activeNow()) return
        if (ids.size < 2) return void toast.info('Select 2+ nodes to align')
        edit(({ nodes }) => ({ nodes: alignNodes(nodes, ids, mode) }))
      },
      copy(ids: ReadonlySet<string>) {
        const workflow = activeNow()
        // With nothing selected, the earlier copy stays.
        if (workflow && ids.size > 0) clipboard = partOf(workflow, ids)
      },
      paste: () => clipboard && insert(clipboard),
      duplicate(id: string) {
        const workflow = activeNow()
        if (workflow) insert(partOf(workflow, new Set([id])))
      },
      group(ids: ReadonlySet<string>) {
        if (ids.size === 0) return void toast.info('Select the nodes of the group first')
        edit(({ groups = [] }) => {
          const colors = ['blue', 'emerald', 'amber', 'rose', 'violet', 'slate']
          // The colours repeat after six: the seventh group has 6 % 6 = 0 and is blue again.
          const color = colors[groups.length % colors.length]!
          const name = `Group ${groups.length + 1}`
          return { groups: [...groups, { id: newId('g'), name, color, nodeIds: [...ids] }] }
        })
      },
      renameGroup: (id: string, name: string) =>
        edit(({ groups = [] }) => ({
          groups: groups.map((group) => (group.id === id ? { ...group, name } : group)),
        })),
      ungroup: (id: string) =>
        edit(({ groups = [] }) => ({ groups: groups.filter((group) => group.id !== id) })),
      addNote: (position: Point) =>
        edit(({ notes = [] }) => ({
          notes: [
            ...notes,
            { id: newId('t'), position, width: 200, height: 120, color: 'yellow', text: '' },
          ],
        })),
      // Only changes to the text are gathered into one undo step, under the note's id. Moving or
      // resizing records a step for each call.
      updateNote: (id: string, values: Partial<RunnelNote>) =>
        edit(
          ({ notes = [] }) => ({
            notes: notes.map((note) => (note.id === id ? { ...note, ...values } : note)),
          }),
          'text' in values ? id : undefined,
        ),
      removeNote: (id: string) =>
        edit(({ notes = [] }) => ({ notes: notes.filter((note) => note.id !== id) })),
      updateWorkflow: (values: Partial<RunnelWorkflow>) => edit(() => values),
      addWorkflow(workflow = newWorkflow()) {
        commit([...latest().workflows, workflow])
        setActiveId(workflow.id)
        setSelected(new Set())
      },
      // The active id is left alone; if it was the one removed, the fallback to the first workflow
      // applies.
      removeWorkflow: (id: string) =>
        commit(latest().workflows.filter((workflow) => workflow.id !== id)),
      open(id: string) {
        setActiveId(id)
        setSelected(new Set())
        setConnectingFrom(undefined)
      },
    }
  }, [edit, commit, latest])

  // Moves one list between the stacks. With past [A, B] and C on screen, undo shows B and leaves
  // past [A] and future [C]; redo turns that round.
  const step = (from: 'past' | 'future', to: 'past' | 'future') => {
    const next = undone[from].at(-1)
    if (!next) return
    // Otherwise further typing in the same field would count as going on and add no step after the
    // undo.
    typingIn.current = undefined
    setUndone({
      ...undone,
      [from]: undone[from].slice(0, -1),
      [to]: [...undone[to], latest().workflows],
    })
    // Goes to change directly, since commit would record the step as a new edit and empty the redo
    // stack.
    change({ workflows: next })
  }

  return {
    ...actions,
    workflows,
    active,
    selected,
    setSelected,
    connectingFrom,
    setConnectingFrom,
    canUndo: undone.past.length > 0,
    canRedo: undone.future.length > 0,
    undo: () => step('past', 'future'),
    redo: () => step('future', 'past'),
  }
}

export type WorkflowEditorState = ReturnType<typeof useWorkflowEditor>
