import { createContext, useContext } from 'react'

export const FormBusyContext = createContext(false)

/** Whether the surrounding form is being sent. */
export const useFormIsBusy = () => useContext(FormBusyContext)
