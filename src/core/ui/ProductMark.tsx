import { cn } from './cn.ts'

/** Two shares that make one S: the product's sign. */
export function ProductMark({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 32 32" aria-hidden className={cn('size-6', className)}>
      <rect width="32" height="32" rx="7.5" className="fill-primary-fill" />
      <g fill="#fff">
        <path d="M13.7 6.5h10.8a9 9 0 0 1-9 9h-1.8a4.5 4.5 0 0 1 0-9Z" />
        <path d="M18.3 25.5H7.5a9 9 0 0 1 9-9h1.8a4.5 4.5 0 0 1 0 9Z" opacity="0.75" />
      </g>
    </svg>
  )
}
