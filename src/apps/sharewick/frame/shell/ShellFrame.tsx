import type { ComponentProps } from 'react'
import { WindowFrame } from '#core/frame/WindowFrame.tsx'
import { MenuItem } from '#core/ui/Menu.tsx'
import { ProductMark } from '#core/ui/ProductMark.tsx'
import { accountSections } from '../account/accountSections.ts'
import { useOpenPlace } from '../navigation/useViewAddress.ts'

/** The window's frame, the same before there is a company and with one. */
export function ShellFrame(
  props: Omit<ComponentProps<typeof WindowFrame>, 'name' | 'mark' | 'accountItems'>,
) {
  const open = useOpenPlace()
  return (
    <WindowFrame
      {...props}
      name="Sharewick"
      mark={<ProductMark className="size-5" />}
      accountItems={accountSections
        .filter(({ key }) => key !== 'profile')
        .map(({ key, label, icon }) => (
          <MenuItem key={key} icon={icon} onClick={() => open(`account/${key}`)}>
            {label}
          </MenuItem>
        ))}
    />
  )
}
