import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { usePayingBanks, usualBank } from './PayFromSelect.tsx'

const clearing = 'clearing'

/** Where money came in or went out: a bank account, or the clearing account until a bank tells of it. */
export function useMoneyPlace(companyId: string | null, currency: string) {
  const banks = usePayingBanks(companyId)
  const [typed, setChosen] = useState<string>()
  const chosen = typed ?? usualBank(banks, currency)?.id ?? clearing
  return { banks, chosen, setChosen, bankAccountId: chosen === clearing ? undefined : chosen }
}

export const MoneyPlaceField = ({ place }: { place: ReturnType<typeof useMoneyPlace> }) => (
  // Anew with its accounts: filled in later, the usual one would count as the user's choice.
  <Field key={place.banks.length} label="Account">
    <Select
      options={[
        ...place.banks.map(({ id, account_name }) => ({ value: id, label: account_name })),
        { value: clearing, label: 'Clearing, until the bank shows it' },
      ]}
      value={place.chosen}
      onValueChange={place.setChosen}
    />
  </Field>
)
