import { cn } from './cn.ts'

/** Shares of one whole, the smallest handed over: the product's sign. */
export function ProductMark({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 32 32" aria-hidden className={cn('size-6', className)}>
      <rect width="32" height="32" rx="7.5" className="fill-primary" />
      <g className="fill-primary-foreground">
        <path d="M15 7.5v8.5h-8.5A8.5 8.5 0 0 1 15 7.5Z" opacity="0.7" />
        <path d="M15 24.5a8.5 8.5 0 0 0 8.5-8.5H6.5a8.5 8.5 0 0 0 8.5 8.5Z" />
        <path d="M17.5 13.5V6a7.5 7.5 0 0 1 7.5 7.5Z" />
      </g>
    </svg>
  )
}
