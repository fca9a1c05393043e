import type { ReactNode } from 'react'
import { brandGradient } from './brand.ts'

/** The frame of a page that a company shows to people outside, washed in its colour. */
export function PortalShell({ color, children }: { color?: string | null; children: ReactNode }) {
  return (
    <div className="relative isolate flex min-h-dvh flex-col bg-muted">
      <div
        aria-hidden
        className="absolute inset-x-0 top-0 -z-10 h-64 opacity-[0.06] mask-b-from-40%"
        style={{ background: brandGradient(color) }}
      />
      <main className="mx-auto flex w-full max-w-2xl flex-1 flex-col gap-4 px-4 pt-4 pb-8 sm:pt-8">
        {children}
      </main>
      <footer className="animate-appear pb-6 text-center text-muted-foreground text-xs">
        Powered by Sharewick
      </footer>
    </div>
  )
}
