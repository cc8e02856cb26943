import { WebView } from 'react-native-webview';
import type { WebPageProps } from './types';

export function WebPage({ url, originWhitelist, shouldLoad, onNavigate, onError, loading }: WebPageProps) {
  return (
    <WebView
      source={{ uri: url }}
      originWhitelist={originWhitelist}
      onShouldStartLoadWithRequest={(request) => shouldLoad(request.url)}
      onNavigationStateChange={(state) => onNavigate(state.url)}
      onError={({ nativeEvent }) => onError(nativeEvent.url)}
      startInLoadingState
      renderLoading={() => loading}
      mixedContentMode="never"
      allowFileAccess={false}
      allowFileAccessFromFileURLs={false}
      allowUniversalAccessFromFileURLs={false}
      javaScriptCanOpenWindowsAutomatically={false}
      setSupportMultipleWindows={false}
    />
  );
}
