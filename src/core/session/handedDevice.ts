/**
 * While a device is in somebody else's hands, the page shows one place alone, whatever is typed into the address and
 * however often it is loaded again. It is taken back with the password of whoever is signed in.
 */
interface HandedDevice {
  path: string
  /** What the guest is there for. */
  id: string
}

const key = 'handed device'

export const handDevice = (place: HandedDevice): void =>
  localStorage.setItem(key, JSON.stringify(place))

export const takeDeviceBack = (): void => localStorage.removeItem(key)

export function handedDevice(): HandedDevice | undefined {
  const stored = localStorage.getItem(key)
  return stored ? (JSON.parse(stored) as HandedDevice) : undefined
}
