import { continueWith, ensureInstalled } from './install.mjs'

ensureInstalled()
continueWith('test.ts')
