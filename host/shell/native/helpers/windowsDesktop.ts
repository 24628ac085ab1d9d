import { keyNamesByCode } from '@/shared/keyCodes'
import type { NativeDesktop, NativePanel } from '../NativeDesktop'
import { Helper, type HelperCommand } from './Helper'
import { helperDesktop } from './helperDesktop'

function powerShell(script: string): HelperCommand {
  const whole = `
    $ErrorActionPreference = 'Stop'
    $in = $env:VELNOR_HELPER_INPUT | ConvertFrom-Json
    function Say($line) { [Console]::Out.WriteLine($line) }
    function HostIsThere { [bool](Get-Process -Id $in.host -ErrorAction SilentlyContinue) }
    ${script}`
  return ['powershell', '-NoProfile', '-STA', '-EncodedCommand', Buffer.from(whole, 'utf16le').toString('base64')]
}

function user32(...functions: string[]): string {
  const imports = functions.map(
    name => `[DllImport("user32.dll", CharSet = CharSet.Unicode)] public static extern ${name};`,
  )
  return `Add-Type -Namespace Native -Name User -MemberDefinition '${imports.join(' ')}'`
}

/** Only the process that got the click or the keys may bring a window to the front, unless it hands that right on. */
const allowForeground = 'bool AllowSetForegroundWindow(int process)'
const handOverForeground = '[void][Native.User]::AllowSetForegroundWindow(-1)'

const tray = powerShell(`
  ${user32(allowForeground)}
  Add-Type -AssemblyName System.Windows.Forms, System.Drawing
  $menu = New-Object System.Windows.Forms.ContextMenuStrip
  for ($position = 0; $position -lt $in.labels.Count; $position++) {
    if (-not $in.labels[$position]) { [void]$menu.Items.Add('-'); continue }
    $entry = $menu.Items.Add($in.labels[$position])
    $entry.Tag = $position
    $entry.add_Click({ ${handOverForeground}; Say $this.Tag })
  }
  $picture = New-Object System.Drawing.Bitmap $in.icon
  $menu.Items[0].Image = $picture
  $tray = New-Object System.Windows.Forms.NotifyIcon
  $tray.Icon = [System.Drawing.Icon]::FromHandle($picture.GetHicon())
  $tray.Text = $in.tooltip
  $tray.ContextMenuStrip = $menu
  $tray.add_MouseClick({ if ($_.Button -eq 'Left') { ${handOverForeground}; Say 'click' } })
  $tray.Visible = $true
  $watch = New-Object System.Windows.Forms.Timer -Property @{ Interval = 2000; Enabled = $true }
  $watch.add_Tick({ if (-not (HostIsThere)) { $tray.Dispose(); [System.Windows.Forms.Application]::Exit() } })
  [System.Windows.Forms.Application]::Run()`)

const shortcut = powerShell(`
  ${user32(
    allowForeground,
    'bool RegisterHotKey(IntPtr window, int id, uint modifiers, uint key)',
    'IntPtr SetTimer(IntPtr window, IntPtr id, uint interval, IntPtr callback)',
    'int GetMessage(IntPtr message, IntPtr window, uint first, uint last)',
  )}
  $none = [IntPtr]::Zero
  if (-not [Native.User]::RegisterHotKey($none, 1, $in.modifiers, $in.key)) { Say 'taken'; exit }
  Say 'bound'
  [void][Native.User]::SetTimer($none, $none, 2000, $none)
  $message = [Runtime.InteropServices.Marshal]::AllocHGlobal(64)
  $hotKey = 0x312
  while ([Native.User]::GetMessage($message, $none, 0, 0) -gt 0) {
    if ([Runtime.InteropServices.Marshal]::ReadInt32($message, [IntPtr]::Size) -eq $hotKey) { ${handOverForeground}; Say 'pressed' }
    elseif (-not (HostIsThere)) { exit }
  }`)

const panel = powerShell(`
  ${user32(
    'IntPtr FindWindow(string className, string title)',
    'bool ShowWindow(IntPtr window, int how)',
    'bool SetWindowPos(IntPtr window, IntPtr after, int x, int y, int width, int height, uint flags)',
    'IntPtr GetForegroundWindow()',
    'bool SetForegroundWindow(IntPtr window)',
  )}
  for ($try = 0; $try -lt 1500; $try++) {
    $window = [Native.User]::FindWindow('Chrome_WidgetWin_1', 'Quick Capture')
    if ($window -ne [IntPtr]::Zero) { break }
    Start-Sleep -Milliseconds 10
  }
  if ($window -eq [IntPtr]::Zero) { exit }
  [void][Native.User]::ShowWindow($window, 0)
  Say 'found'
  $topmost = [IntPtr](-1)
  $showInPlace = 0x43
  while ($line = [Console]::In.ReadLine()) {
    if ($line -eq 'show') {
      $front = [Native.User]::GetForegroundWindow()
      if ($front -ne $window) { $before = $front }
      [void][Native.User]::SetWindowPos($window, $topmost, 0, 0, 0, 0, $showInPlace)
      [void][Native.User]::SetForegroundWindow($window)
    } else {
      [void][Native.User]::ShowWindow($window, 0)
      [void][Native.User]::SetForegroundWindow($before)
    }
  }`)

const modifierBits: Record<string, number> = { alt: 1, ctrl: 2, shift: 4, meta: 8 }
const NO_REPEAT = 0x4000
const isOfNumberPad = (code: number) => code >= 96 && code <= 111

function describeKeys(keys: string[]): object | null {
  const codes = Object.entries(keyNamesByCode).flatMap(([code, name]) => (name === keys.at(-1) ? Number(code) : []))
  const code = codes.find(each => !isOfNumberPad(each)) ?? codes[0]
  const modifiers = keys.reduce((bits, key) => bits | (modifierBits[key] ?? 0), NO_REPEAT)
  return code ? { key: code, modifiers } : null
}

/** The helper ends when its input does, and so with the host. */
function expectPanel(): Promise<NativePanel> {
  const helper = new Helper(panel, {})
  return Promise.resolve({
    async take() {
      if ((await helper.ready) !== 'found') throw new Error('The window was not found')
    },
    show: () => Promise.resolve(helper.tell('show')),
    hide: () => Promise.resolve(helper.tell('hide')),
  })
}

export function windowsDesktop(icon: string): NativeDesktop {
  return { ...helperDesktop({ tray, shortcut, describeKeys }, icon), expectPanel }
}
