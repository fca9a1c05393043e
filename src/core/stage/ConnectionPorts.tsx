import { middleOf, turned } from '#lib/shapes/box.ts'
import { type Port, portPoint, ports, pushed } from '#lib/shapes/connectorPath.ts'
import { useShown } from './live.ts'
import type { StageControl, StageElement } from './stage.ts'
import { useValue } from './value.ts'

interface ConnectionPortsProps<E extends StageElement> {
  stage: StageControl<E>
  element: E
  /** A connector is on its way here: they show where it can end. */
  isConnecting?: boolean
  onPortClick: (elementId: string, port: Port, event: React.PointerEvent) => void
}

/** The places on an element's sides from which a connector is drawn. */
export function ConnectionPorts<E extends StageElement>({
  stage,
  element,
  isConnecting = false,
  onPortClick,
}: ConnectionPortsProps<E>) {
  const shown = useShown(stage.live, element)
  const { zoom } = useValue(stage.view)
  return ports.map((port) => {
    // Beyond the handles, which stand on the same sides; above them there is the knob that turns it, too.
    const reach = (port === 'top' ? 44 : 18) / zoom
    const upright = pushed(portPoint({ ...shown, rotation: 0 }, port), port, reach)
    const { x, y } = turned(upright, middleOf(shown), shown.rotation ?? 0)
    return (
      <button
        key={port}
        type="button"
        tabIndex={-1}
        aria-label={`Connect from ${port}`}
        className="group pointer-events-auto absolute z-10 grid size-5 cursor-crosshair place-items-center"
        style={{ left: x, top: y, translate: '-50% -50%', scale: 'calc(var(--px) / 1px)' }}
        onPointerDown={(event) => {
          event.stopPropagation()
          onPortClick(element.id, port, event)
        }}
      >
        <span
          className={`size-3 rounded-full border-2 border-primary transition-transform group-hover:scale-125 group-hover:bg-primary group-hover:ring-6 group-hover:ring-primary/20 ${isConnecting ? 'bg-primary' : 'bg-background'}`}
        />
      </button>
    )
  })
}
