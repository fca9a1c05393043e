import { contextBridge, ipcRenderer } from 'electron'
import { createDesktopBridge } from '../../bridge.ts'

const bridge = createDesktopBridge(
  {
    invoke: (message, payload) => ipcRenderer.invoke(message, payload),
    listen(event, listener) {
      const deliver = (_: unknown, payload: unknown) => listener(payload)
      ipcRenderer.on(event, deliver)
      return () => ipcRenderer.off(event, deliver)
    },
  },
  process.platform,
)
contextBridge.exposeInMainWorld('desktopBridge', bridge)
