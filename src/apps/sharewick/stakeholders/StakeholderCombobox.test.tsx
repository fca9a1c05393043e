// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it } from 'vitest'
import { StakeholderCombobox } from './StakeholderCombobox.tsx'

afterEach(cleanup)

function Name({ first }: { first: string }) {
  const [name, setName] = useState(first)
  return (
    <StakeholderCombobox
      value={name}
      onChange={setName}
      options={[]}
      onPickExisting={() => {}}
      onClearExisting={() => {}}
    />
  )
}

it.each(['', 'Ann Sorensen'])(
  'names the holder whole by typing at once, over "%s"',
  async (first) => {
    const user = userEvent.setup()
    render(<Name first={first} />)
    await user.tab()
    await user.keyboard('Çağla Yıldız')
    expect(await screen.findByText('Add “Çağla Yıldız” as a new stakeholder')).toBeTruthy()
  },
)
