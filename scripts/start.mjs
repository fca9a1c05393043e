import { continueWith, ensureInstalled } from './install.mjs'

ensureInstalled()
continueWith('start.ts')
