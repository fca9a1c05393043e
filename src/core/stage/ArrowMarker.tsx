interface ArrowMarkerProps {
  id: string
  /** "filled", "open", "diamond" or "circle". */
  style: string
  color: string
  size?: number
}

/** The end of a line, which grows with its width and turns with it. */
export function ArrowMarker({ id, style, color, size: n = 8 }: ArrowMarkerProps) {
  const shapes: Record<string, { width: number; x: number; shape: React.ReactNode }> = {
    filled: {
      width: n + 2,
      x: n,
      shape: <path d={`M 0 0 L ${n + 2} ${n / 2} L 0 ${n} Z`} fill={color} />,
    },
    open: {
      width: n + 2,
      x: n,
      shape: (
        <path
          d={`M 0 0 L ${n + 2} ${n / 2} L 0 ${n}`}
          fill="none"
          stroke={color}
          strokeWidth={1.5}
        />
      ),
    },
    diamond: {
      width: 1.5 * n,
      x: 0.75 * n,
      shape: (
        <path
          d={`M 0 ${n / 2} L ${0.75 * n} 0 L ${1.5 * n} ${n / 2} L ${0.75 * n} ${n} Z`}
          fill={color}
        />
      ),
    },
    circle: {
      width: n,
      x: n / 2,
      shape: <circle cx={n / 2} cy={n / 2} r={n / 2 - 1} fill={color} />,
    },
  }
  const found = shapes[style]
  if (!found) return null
  return (
    <marker
      id={id}
      markerWidth={found.width}
      markerHeight={n}
      refX={found.x}
      refY={n / 2}
      orient="auto-start-reverse"
      markerUnits="strokeWidth"
    >
      {found.shape}
    </marker>
  )
}
