import type { NativeDesktop } from '../NativeDesktop'
import type { HelperCommand } from './Helper'
import { helperDesktop } from './helperDesktop'

function scriptRunner(script: string): HelperCommand {
  const whole = `
    ObjC.import('Cocoa')
    ObjC.import('unistd')
    const input = JSON.parse($.NSProcessInfo.processInfo.environment.objectForKey('VELNOR_HELPER_INPUT').js)
    const output = $.NSFileHandle.fileHandleWithStandardOutput
    const say = line => output.writeData($(line + '\\n').dataUsingEncoding($.NSUTF8StringEncoding))
    const application = $.NSApplication.sharedApplication
    application.setActivationPolicy($.NSApplicationActivationPolicyAccessory)
    $.NSTimer.scheduledTimerWithTimeIntervalRepeatsBlock(2, true, () => {
      if ($.getppid() !== input.host) application.terminate(null)
    })
    ${script}
    application.run`
  return ['osascript', '-l', 'JavaScript', '-e', whole]
}

const tray = scriptRunner(`
  const item = $.NSStatusBar.systemStatusBar.statusItemWithLength($.NSSquareStatusItemLength)
  const menu = $.NSMenu.alloc.init
  const action = implementation => ({ types: ['void', ['id']], implementation })
  ObjC.registerSubclass({
    name: 'TrayTarget',
    methods: {
      'choose:': action(entry => say(entry.tag)),
      'press:': action(() => {
        if (Number(application.currentEvent.type) === Number($.NSEventTypeRightMouseUp)) item.popUpStatusItemMenu(menu)
        else say('click')
      }),
    },
  })
  const target = $.TrayTarget.alloc.init
  input.labels.forEach((label, position) => {
    if (!label) return menu.addItem($.NSMenuItem.separatorItem)
    const entry = menu.addItemWithTitleActionKeyEquivalent(label, 'choose:', '')
    entry.target = target
    entry.tag = position
  })
  const picture = $.NSImage.alloc.initWithContentsOfFile(input.icon)
  picture.size = $.NSMakeSize(18, 18)
  item.button.image = picture
  item.button.toolTip = input.tooltip
  item.button.target = target
  item.button.action = 'press:'
  item.button.sendActionOn($.NSEventMaskLeftMouseUp | $.NSEventMaskRightMouseUp)`)

/** macOS tells a program of keys that are pressed elsewhere only if the person has allowed it, under Accessibility. */
const shortcut = scriptRunner(`
  $.NSEvent.addGlobalMonitorForEventsMatchingMaskHandler($.NSEventMaskKeyDown, event => {
    const hasModifiers = (event.modifierFlags & input.allModifiers) === input.modifiers
    if (hasModifiers && !event.isARepeat && event.charactersByApplyingModifiers(0).js === input.key) say('pressed')
  })
  say('bound')`)

const modifierBits: Record<string, number> = { shift: 1 << 17, ctrl: 1 << 18, alt: 1 << 19, meta: 1 << 20 }
const characters: Record<string, string> = { space: ' ', tab: '\t', enter: '\r' }

function describeKeys(keys: string[]): object | null {
  const bitsOf = (names: string[]) => names.reduce((bits, name) => bits | (modifierBits[name] ?? 0), 0)
  const name = keys.at(-1) ?? ''
  const key = characters[name] ?? name
  return key.length === 1 ? { key, modifiers: bitsOf(keys), allModifiers: bitsOf(Object.keys(modifierBits)) } : null
}

export function macDesktop(icon: string): NativeDesktop {
  return helperDesktop({ tray, shortcut, describeKeys }, icon)
}
