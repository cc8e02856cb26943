import { useState } from 'react';
import { WebView } from 'react-native-webview';
import type { WebPageProps } from './types';

export function WebPage({ url, originWhitelist, shouldLoad, onNavigate, onError, loading }: WebPageProps) {
  const [lives, setLives] = useState(1);
  return (
    <WebView
      key={lives}
      source={{ uri: url }}
      originWhitelist={originWhitelist}
      onShouldStartLoadWithRequest={(request) => shouldLoad(request.url)}
      onNavigationStateChange={(state) => onNavigate(state.url)}
      onError={({ nativeEvent }) => onError(nativeEvent.url)}
      // While the user is in the bank's application, the system may take the page's memory: it would stay blank.
      onRenderProcessGone={({ nativeEvent }) => {
        if (nativeEvent.didCrash) onError(url);
        else setLives((count) => count + 1);
      }}
      startInLoadingState
      renderLoading={() => loading}
      // By default the library shows the engine's own words for what went wrong.
      renderError={() => loading}
      mixedContentMode="never"
      allowFileAccess={false}
      allowFileAccessFromFileURLs={false}
      allowUniversalAccessFromFileURLs={false}
      javaScriptCanOpenWindowsAutomatically={false}
      setSupportMultipleWindows={false}
    />
  );
}
