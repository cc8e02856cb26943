import { AndroidConfig, withAndroidManifest, withMainActivity, type ConfigPlugin } from 'expo/config-plugins';
import { ROOT_COMPONENT_NAME, URL_SCHEME } from '../src/core/constants';

/** Fits the activity that Expo generates to this application. */
export const withOwnActivity: ConfigPlugin = (given) =>
  withAndroidManifest(
    withMainActivity(given, (change) => {
      change.modResults.contents = adaptActivity(change.modResults.contents);
      return change;
    }),
    (change) => {
      const activity = AndroidConfig.Manifest.getMainActivityOrThrow(change.modResults);
      // Up to Android 10 another application could otherwise lay a screen of its own into this one's task.
      activity.$['android:taskAffinity' as keyof typeof activity.$] = '';
      return change;
    },
  );

const COMPONENT = 'getMainComponentName(): String = "main"';
const START = '  override fun onCreate(savedInstanceState: Bundle?) {\n';

/**
 * From its list of recent applications the system starts one with the link that it was once started with, which must
 * not act again. A link that comes before the application is ready is kept for it. The widget may end the protection
 * by a link; a web page, whose links are the browsable ones, may not.
 */
const LINKS = `  private fun isDisconnectByPage(intent: android.content.Intent): Boolean =
    intent.hasCategory(android.content.Intent.CATEGORY_BROWSABLE) &&
      intent.dataString.orEmpty().startsWith("${URL_SCHEME}://disconnect")

  override fun onNewIntent(intent: android.content.Intent) {
    if (isDisconnectByPage(intent)) return
    setIntent(intent)
    super.onNewIntent(intent)
  }

${START}    val isFromHistory = (intent.flags and android.content.Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0
    if (savedInstanceState != null || isFromHistory || isDisconnectByPage(intent)) {
      setIntent(android.content.Intent(android.content.Intent.ACTION_MAIN))
    }
`;

/**
 * The strip behind the navigation buttons would keep the shade that the phone had when the activity was made. Up to
 * Android 9 it has a colour of its own; later ones shade it by the buttons.
 */
const THEME = `  override fun onConfigurationChanged(newConfig: android.content.res.Configuration) {
    super.onConfigurationChanged(newConfig)
    val night = resources.configuration.uiMode and android.content.res.Configuration.UI_MODE_NIGHT_MASK
    // Before Android 8 the buttons are always white.
    val isLight = android.os.Build.VERSION.SDK_INT >= 26 && night != android.content.res.Configuration.UI_MODE_NIGHT_YES
    if (android.os.Build.VERSION.SDK_INT < 29) {
      window.navigationBarColor = (if (isLight) 0xe6ffffff else 0x801b1b1b).toInt()
    }
    androidx.core.view.WindowCompat.getInsetsController(window, window.decorView).isAppearanceLightNavigationBars = isLight
  }

`;

export function adaptActivity(source: string): string {
  for (const place of [COMPONENT, START]) {
    if (!source.includes(place)) throw new Error(`The generated activity has no “${place.trim()}”.`);
  }
  return source
    .replace(COMPONENT, COMPONENT.replace('"main"', `"${ROOT_COMPONENT_NAME}"`))
    .replace(START, THEME + LINKS);
}
