/** This page's connection to the backend. */
import { connect } from '../backend/client/client.ts'
import { settings } from './settings.ts'

export const sb = connect({ url: settings.backendUrl || location.origin, key: settings.key })
