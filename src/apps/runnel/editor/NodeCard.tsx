/*
 * Draws one node of a workflow at its place on the canvas, with its marks for selection, search,
 * breakpoint, order and simulation. It keeps no state: presses, choices and port clicks go out
 * through callbacks together with the node's id, and come back as changed props. Icon, colour and
 * kind are looked up in the catalogue by the node's type.
 */
import { CircleAlert, CircleCheck, CircleX, Pause } from 'lucide-react'
import { memo, type PointerEvent } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { getNodeType } from '../model/nodeCatalogue.ts'
import { isTrigger, nodeWidth, type RunnelNode } from '../model/workflow.ts'
import type { NodeState } from '../simulation/useWorkflowSimulation.ts'

interface NodeCardProps {
  node: RunnelNode
  /**
   * Undefined leaves out the number at the corner; a 0 would still be drawn.
   */
  order: number | undefined
  isSelected: boolean
  isFound: boolean
  /**
   * Makes the input port pulse, to show where a line that has been begun can end.
   */
  isConnecting: boolean
  hasBreakpoint: boolean
  /**
   * Undefined when the simulation has nothing to say about this node. Only then can the warning
   * about configuration show, so it doesn't compete with a result icon.
   */
  state: NodeState | undefined
  /**
   * Answers the pointer going down and gets the event itself, which carries the position and the
   * modifier keys.
   */
  onPress: (id: string, event: PointerEvent) => void
  /**
   * Answers activation from the keyboard; isAdded is true when Shift is held.
   */
  onChoose: (id: string, isAdded: boolean) => void
  /** A press on the output begins a line, one on another's input ends it. */
  onPort: (id: string, port: 'input' | 'output') => void
}

/**
 * Typed by NodeState, so a new state doesn't compile until it has a ring here.
 */
const rings: Record<NodeState, string> = {
  running: 'ring-2 ring-primary',
  success: 'ring-2 ring-success',
  failed: 'ring-2 ring-destructive',
}

/**
 * memo skips cards whose props are unchanged, which matters when one of many is moved. It compares
 * by identity, so the callbacks must stay the same functions between renders; that is why they
 * take the id instead of being made for each card.
 */
export const NodeCard = memo(function NodeCard({
  node,
  order,
  isSelected,
  isFound,
  isConnecting,
  hasBreakpoint,
  state,
  onPress,
  onChoose,
  onPort,
}: NodeCardProps) {
  const { id, type, label, position, isConfigured } = node
  // A type that the catalogue doesn't know gives undefined; the card is then drawn with a neutral
  // colour, a plain icon and the label "Node".
  const known = getNodeType(type)
  // Shared by both ports; each adds only its side. The ports are buttons of their own beside the
  // main one, so clicking them doesn't press the node.
  const port =
    'absolute top-1/2 size-3.5 -translate-y-1/2 rounded-full border-2 border-card bg-muted-foreground hover:scale-125 hover:bg-primary'
  // A mouse click has a detail of 1 or more and was already handled on pointer down, so the click
  // handler acts only on 0, which is what Enter and Space give. Without that test a mouse press
  // would be handled twice. Triggers get no input port, so no line can be ended on them here.
  return (
    <div
      className={cn(
        'absolute flex h-14 items-center rounded-lg border bg-card shadow-raised',
        isSelected && 'border-primary ring-2 ring-primary/40',
        isFound && 'ring-2 ring-warning',
        state && rings[state],
      )}
      style={{ width: nodeWidth, transform: `translate(${position.x}px, ${position.y}px)` }}
    >
      <button
        type="button"
        aria-pressed={isSelected}
        onPointerDown={(event) => onPress(id, event)}
        onClick={(event) => event.detail === 0 && onChoose(id, event.shiftKey)}
        className="flex h-full min-w-0 flex-1 cursor-grab items-center gap-2.5 rounded-lg px-3 text-left active:cursor-grabbing"
      >
        <span
          aria-hidden
          className={cn(
            'flex size-8 shrink-0 items-center justify-center rounded-md',
            known?.bgColor ?? 'bg-muted',
          )}
        >
          {known?.icon ?? '▫️'}
        </span>
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{label}</span>
          <span className="block truncate text-muted-foreground text-xs">
            {known?.label ?? 'Node'}
          </span>
        </span>
        {state === 'running' && <Spinner className="text-primary" />}
        {state === 'success' && <CircleCheck aria-label="Done" className="size-4 text-success" />}
        {state === 'failed' && <CircleX aria-label="Failed" className="size-4 text-destructive" />}
        {!state && !isConfigured && (
          <CircleAlert aria-label="Needs configuration" className="size-4 text-warning" />
        )}
      </button>
      {order !== undefined && (
        <span className="absolute -top-2 -left-2 flex size-5 items-center justify-center rounded-full border bg-background text-2xs tabular-nums">
          {order}
        </span>
      )}
      {hasBreakpoint && (
        <span className="absolute -top-2 -right-2 flex size-5 items-center justify-center rounded-full bg-destructive text-white">
          <Pause aria-label="Breakpoint" className="size-3" />
        </span>
      )}
      {!isTrigger(node) && (
        <button
          type="button"
          aria-label={`Input of ${label}`}
          onClick={() => onPort(id, 'input')}
          className={cn(port, '-left-1.75', isConnecting && 'animate-pulse bg-primary')}
        />
      )}
      <button
        type="button"
        aria-label={`Output of ${label}`}
        onClick={() => onPort(id, 'output')}
        className={cn(port, '-right-1.75')}
      />
    </div>
  )
})
