/*
 * Lists the colleagues with the number of open investors each one owns and what those have
 * committed. Ownership is read from the ownerId of the investors and matched to the userId of a
 * colleague. Investors without an owner are counted apart and mentioned below the list, though not
 * in a sample.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { counted } from '#core/ui/notation.ts'
import { exactSum } from '#lib/number.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** Who raises together, and whose investors are whose. */
export default function TeamSettings() {
  const { openInvestors, isSample } = useFundraiseState()
  const colleagues = useColleagues()
  const { short } = useMoney()
  // Counts every open investor whose ownerId is missing or empty. An ownerId that matches no
  // colleague is not counted here, nor does it show in a row.
  const unowned = openInvestors.filter(({ ownerId }) => !ownerId).length
  return (
    <>
      <SettingList title="Who raises together">
        {colleagues.map(({ userId, name }) => {
          // In a sample nobody is given investors, so each colleague shows a count of 0 instead of
          // figures from invented records.
          const own = isSample ? [] : openInvestors.filter(({ ownerId }) => ownerId === userId)
          // Returning an empty list from flatMap drops a missing amount. Amounts of 50000,
          // undefined and 25000 reach exactSum as 50000 and 25000, which makes 75000. An amount of
          // 0 is kept.
          const committed = exactSum(own.flatMap(({ committedAmount }) => committedAmount ?? []))
          return (
            <div key={userId} className="flex items-center gap-3">
              <Avatar name={name} />
              <p className="min-w-0 flex-1 truncate font-medium">{name}</p>
              <p className="text-muted-foreground tabular-nums">
                {counted(own.length, 'investor')} · {short(committed)} committed
              </p>
            </div>
          )
        })}
      </SettingList>
      <p className="mt-3 text-muted-foreground">
        {!isSample && unowned > 0 && `${counted(unowned, 'investor')} without anybody. `}
        Invite people from the menu of your account. Viewers read the round, editors work on it.
      </p>
    </>
  )
}
