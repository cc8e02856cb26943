import { EngagementHost } from '@/screens/engagement/EngagementHost';
import { CrashBoundary } from '@/screens/shared/CrashBoundary';
import { useTheme } from '@/ui/theme';
import { ApkUpdatePrompt } from './ApkUpdatePrompt';
import { AppStatusBanner } from './AppStatusBanner';
import { ForceUpdateGate } from './ForceUpdateGate';
import { OfflineBanner } from './OfflineBanner';
import { StatusBarScrim } from './StatusBarScrim';

/** What lies over every screen of a phone, the lowest first. */
export function PhoneOverlays() {
  const { theme } = useTheme();
  return (
    <>
      <StatusBarScrim color={theme.background} />
      <OfflineBanner />
      <AppStatusBanner />
      <ApkUpdatePrompt />
      <ForceUpdateGate />
      {/* What it draws comes from the service: the application goes on without it. */}
      <CrashBoundary>
        <EngagementHost />
      </CrashBoundary>
    </>
  );
}
