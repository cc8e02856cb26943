/*
 * Checks how the native WebPage reacts when the web view's render process ends. The mock stands in
 * for the library's WebView, keeps the latest props so that the test can fire their callbacks, and
 * counts mounts.
 */
import { act, render, screen } from '@testing-library/react-native';
import { Text } from 'react-native';
import type { WebViewProps } from 'react-native-webview';
import { WebPage } from '.';

let web: WebViewProps;
const mockOpened = jest.fn();
jest.mock('react-native-webview', () => ({
  WebView(props: WebViewProps) {
    web = props;
    // The empty dependency list makes this run once per mount, so the count rises only when a new
    // `key` replaces the view, not on a re-render.
    require('react').useEffect(() => mockOpened(), []);
    return props.renderError!(undefined, -2, 'net::ERR_FAILED');
  },
}));

test('a page whose memory the system took is loaded again; one that breaks by itself has failed', async () => {
  const onError = jest.fn();
  const page = (
    <WebPage
      url="https://pay.example/p1"
      originWhitelist={['*']}
      shouldLoad={() => true}
      onNavigate={() => undefined}
      onError={onError}
      loading={<Text>Loading</Text>}
    />
  );
  render(page);
  const end = (didCrash: boolean) =>
    act(() => web.onRenderProcessGone!({ nativeEvent: { didCrash } } as never));
  // The key goes from 1 to 2, hence the second mount; a crash leaves the count at 2 and reports
  // the address instead.
  end(false);
  expect(mockOpened).toHaveBeenCalledTimes(2);
  expect(onError).not.toHaveBeenCalled();
  end(true);
  expect(mockOpened).toHaveBeenCalledTimes(2);
  expect(onError).toHaveBeenCalledWith('https://pay.example/p1');
  expect(screen.getByText('Loading')).toBeTruthy();
});
