import { VisitSignIn } from '#core/outside/VisitSignIn.tsx'
import { ProductMark } from '#core/ui/ProductMark.tsx'
import type { PortalSessionAccess } from './usePortalSession.ts'

export const PortalSignIn = ({ session }: { session: PortalSessionAccess }) => (
  <VisitSignIn
    session={session}
    masthead={
      <p className="flex items-center justify-center gap-2 font-semibold text-base">
        <ProductMark /> Sharewick
      </p>
    }
    intro="Enter the email address on file for your equity grant. We'll send you a one-time code."
    note="For your protection, we never display equity values until you verify your email."
  />
)
