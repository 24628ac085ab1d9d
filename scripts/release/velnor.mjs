#!/usr/bin/env node
/** Starts the version of velnor that the file "current" names. */
import { readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'

const script = fileURLToPath(import.meta.url)
/**
 * Paths are resolved against this script, so the folder from which it is started does not matter.
 */
const read = path => readFileSync(new URL(path, import.meta.url), 'utf8')
const version = read('current').trim()
/**
 * The last two keys win over any of the same name in release.json.
 */
const release = { ...JSON.parse(read(`versions/${version}/release.json`)), home: dirname(script), version }

/**
 * Only a dynamic import can take a path that is read at run time.
 */
const { findBrowser, runApplication } = await import(`./versions/${version}/host/main.mjs`)
const browser = findBrowser()
if (!browser) console.error('velnor needs Chromium, Google Chrome or Microsoft Edge: please install one of them.')
process.exit(browser ? await runApplication({ script, browser, release }) : 1)
