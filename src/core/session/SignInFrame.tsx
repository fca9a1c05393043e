import type { ReactNode } from 'react'
import { ProductSign, productName } from '#core/start/product.tsx'
import { OwnershipDrawing } from './OwnershipDrawing.tsx'

interface SignInFrameProps {
  title: string
  description: ReactNode
  children?: ReactNode
}

/** The room in which people arrive: what to do on the left, the company's sign on the right. */
export function SignInFrame({ title, description, children }: SignInFrameProps) {
  return (
    <div className="grid h-dvh min-h-0 bg-card lg:grid-cols-[minmax(26rem,2fr)_3fr]">
      <main className="flex min-h-0 flex-col overflow-y-auto px-10 py-10">
        <div className="flex items-center gap-2.5 font-semibold text-base">
          <ProductSign className="size-7" />
          {productName()}
        </div>
        <div className="m-auto w-full max-w-88 py-10">
          <h1 className="font-semibold text-2xl tracking-tight">{title}</h1>
          <div className="mt-1.5 text-muted-foreground">{description}</div>
          <div className="mt-7">{children}</div>
        </div>
      </main>
      <div className="relative hidden items-center justify-center overflow-hidden border-l bg-background lg:flex">
        <OwnershipDrawing className="w-[min(34rem,78%)]" />
      </div>
    </div>
  )
}
