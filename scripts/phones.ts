import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { version as appVersion } from '../package.json'

/** This script builds the app for phones, and creates or updates the Android and iOS projects. */
const minNodeVersion = 24

/** The Capacitor CLI needs a newer Node than the rest of the project. npm downloads it if necessary. */
const node = `node-${process.platform.replace('win32', 'win')}-${process.arch}@${minNodeVersion}`
const nodePackage = Number(process.versions.node.split('.')[0]) < minNodeVersion ? ['--package', node] : []

const npx = (...args: string[]) => execFileSync('npx', args, { stdio: 'inherit' })
const capacitor = (...args: string[]) =>
  npx('--yes', ...nodePackage, '--package', '@capacitor/cli@9.1', '--', 'cap', ...args)

const withoutSpaces = (text: string) => text.replace(/\s/g, '')

/** Inserts a text before a marker, unless the file already contains the text. Other tools may have reformatted it. */
function insertBefore(file: string, marker: string, text: string) {
  const content = readFileSync(file, 'utf8')
  if (withoutSpaces(content).includes(withoutSpaces(text))) return
  const at = content.lastIndexOf(marker)
  if (at < 0) throw new Error(`No ${marker} in ${file}`)
  writeFileSync(file, content.slice(0, at) + text + content.slice(at))
}

function replaceSetting(file: string, name: string, value: string) {
  const content = readFileSync(file, 'utf8')
  writeFileSync(file, content.replace(new RegExp(`(\\b${name}(?: =)? )[^\\n;]+`, 'g'), `$1${value}`))
}

const androidPermissions = [
  'CAMERA',
  'RECORD_AUDIO',
  'MODIFY_AUDIO_SETTINGS',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'ACCESS_NETWORK_STATE',
]

/** Phones only tell whether this map app is installed if the project declares its id. */
const mapApp = { android: 'com.autonavi.minimap', ios: 'iosamap' }

const iosPermissionTexts = {
  NSCameraUsageDescription: '用于拍摄照片和视频，以及视频通话',
  NSMicrophoneUsageDescription: '用于录制语音、会议录音和通话',
  NSLocationWhenInUseUsageDescription: '我们需要获取您的位置信息以提供服务',
  NSPhotoLibraryUsageDescription: '用于选择要发送或上传的图片和视频',
  NSPhotoLibraryAddUsageDescription: '用于把图片保存到相册',
}

if (!process.env.VITE_SERVER)
  throw new Error(
    'Name the company server that phones reach, for example VITE_SERVER=https://office.example.com',
  )

npx('vite', 'build', '--emptyOutDir')
for (const platform of ['android', 'ios']) if (!existsSync(platform)) capacitor('add', platform)
capacitor('sync')

// Gradle 9 has no `jcenter()` any more. The WeChat plugin still calls it, so the Android app would not compile.
const weChatBuild = 'node_modules/@capgo/capacitor-wechat/android/build.gradle'
writeFileSync(weChatBuild, readFileSync(weChatBuild, 'utf8').replace('jcenter()', ''))

insertBefore(
  'android/app/src/main/AndroidManifest.xml',
  '</manifest>',
  `${androidPermissions.map(name => `    <uses-permission android:name="android.permission.${name}" />\n`).join('')}    <queries><package android:name="${mapApp.android}" /></queries>\n`,
)
// Android hides camera apps and WeChat from apps that don't declare them. Without a camera app, users can only choose a
// file.
const cameras = ['IMAGE_CAPTURE', 'VIDEO_CAPTURE'].map(
  name => `<intent><action android:name="android.media.action.${name}" /></intent>`,
)
insertBefore(
  'android/app/src/main/AndroidManifest.xml',
  '</manifest>',
  `    <queries>${cameras.join('')}<package android:name="com.tencent.mm" /></queries>\n`,
)
// WeChat answers to an activity named WXEntryActivity, here another name for the plugin's own. In releases, its library
// must keep the names of its classes.
const weChatActivity = 'ee.forgr.plugin.capacitor_wechat.WechatResponseActivity'
insertBefore(
  'android/app/src/main/AndroidManifest.xml',
  '</application>',
  `    <activity android:name="${weChatActivity}" android:launchMode="singleTask" android:theme="@android:style/Theme.Translucent.NoTitleBar" />\n    <activity-alias android:name=".wxapi.WXEntryActivity" android:exported="true" android:targetActivity="${weChatActivity}" />\n`,
)
insertBefore('android/app/proguard-rules.pro', '', '-keep class com.tencent.mm.opensdk.** { *; }\n')
insertBefore(
  'ios/App/App/Info.plist',
  '</dict>',
  `${Object.entries(iosPermissionTexts)
    .map(([key, reason]) => `\t<key>${key}</key>\n\t<string>${reason}</string>\n`)
    .join(
      '',
    )}\t<key>LSApplicationQueriesSchemes</key>\n\t<array>\n\t\t<string>${mapApp.ios}</string>\n\t</array>\n`,
)

// App stores require increasing numbers: 2.2.0 becomes 220.
const versionCode = appVersion.replaceAll('.', '')
replaceSetting('android/app/build.gradle', 'versionName', `"${appVersion}"`)
replaceSetting('android/app/build.gradle', 'versionCode', versionCode)
replaceSetting('ios/App/App.xcodeproj/project.pbxproj', 'MARKETING_VERSION', appVersion)
replaceSetting('ios/App/App.xcodeproj/project.pbxproj', 'CURRENT_PROJECT_VERSION', versionCode)

// Launcher icons and splash screens are generated from the app's icon.
const iconFolder = '.cache/icon'
mkdirSync(iconFolder, { recursive: true })
copyFileSync('public/icon.svg', `${iconFolder}/logo.svg`)
const backgrounds = ['--iconBackgroundColor', '#5aaaf7', '--splashBackgroundColor', '#ffffff']
npx(
  '--yes',
  '@capacitor/assets@4',
  'generate',
  '--assetPath',
  iconFolder,
  ...backgrounds,
  '--android',
  '--ios',
)
