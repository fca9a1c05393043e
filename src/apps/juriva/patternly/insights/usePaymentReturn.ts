import { useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { toast } from '#core/ui/toast.tsx'
import { followPurchase } from '../records/money.ts'

/** Where somebody goes on who comes back from the payment service's pages. */
export function usePaymentReturn(): void {
  const { search } = useLocation()
  const navigate = useNavigate()
  useEffect(() => {
    const asked = new URLSearchParams(search)
    const checkout = asked.get('checkout')
    const go = (place: string) => void navigate(`/juriva/templates/${place}`, { replace: true })
    if (asked.get('patternly_panel') === 'earnings') go('insights/earnings')
    else if (checkout === 'cancel') go('marketplace')
    else if (checkout === 'success') {
      toast.success('Thank you. You can install the template once the payment has arrived.')
      const purchase = asked.get('purchase')
      // Should this fail, the server asks by itself a little later.
      if (purchase) followPurchase(purchase).catch(console.error)
      go('insights/purchases')
    }
  }, [search, navigate])
}
