/*
 * Puts the tab bar into a real tab navigator with two empty screens and checks what a press does
 * to selection, feedback and animation. The haptics are replaced by a spy, and fake timers keep
 * the animations from running in real time.
 */
import { createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { NavigationContainer } from '@react-navigation/native';
import { fireEvent, screen } from '@testing-library/react-native';
import { Animated } from 'react-native';
import * as haptics from '@/ui/haptics';
import { renderThemed } from '@/ui/testing';
import { CustomTabBarV2 } from './CustomTabBarV2';

jest.useFakeTimers();

const Tab = createBottomTabNavigator();
const Empty = () => null;

test('a tap on another tab opens it with a touch of feedback; one on the open tab does nothing', async () => {
  const haptic = jest.spyOn(haptics, 'triggerHaptic').mockImplementation(() => undefined);
  await renderThemed(
    <NavigationContainer>
      <Tab.Navigator tabBar={(props) => <CustomTabBarV2 {...props} />}>
        <Tab.Screen name="Home" component={Empty} options={{ tabBarLabel: 'Protection' }} />
        <Tab.Screen
          name="Settings"
          component={Empty}
          options={{ tabBarBadge: '', tabBarAccessibilityLabel: 'More. Unread support replies: 3' }}
        />
      </Tab.Navigator>
    </NavigationContainer>,
  );
  // Both tabs are looked up afresh on each use, so the checks read the props after the last
  // redraw.
  const home = () => screen.getByRole('tab', { name: 'Protection' });
  const more = () => screen.getByRole('tab', { name: 'More. Unread support replies: 3' });
  fireEvent.press(home());
  expect(haptic).not.toHaveBeenCalled();
  // Set up only after the first press, so the recorded animations belong to the change of tab.
  const timing = jest.spyOn(Animated, 'timing');
  fireEvent.press(more());
  expect(haptic.mock.calls).toEqual([['selection']]);
  // The selected state may arrive as either prop, depending on how the pressable passes it on.
  expect(more().props['aria-selected'] ?? more().props.accessibilityState?.selected).toBe(true);
  // The mark leaves the one tab and comes to the other.
  expect(timing.mock.calls.slice(0, 2).map(([, { toValue }]) => toValue)).toEqual([0, 1]);
  haptic.mockRestore();
});
