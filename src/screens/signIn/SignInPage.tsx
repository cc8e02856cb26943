import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CRScreen } from '@/ui/CRScreen';
import { Toast } from '@/ui/Toast';
import { useWideLayout } from '@/ui/useWideLayout';
import type { RequestNotice } from './useRequest';

interface SignInPageProps {
  notice: RequestNotice | null;
  onHideNotice: () => void;
  /** In the middle of a tablet's height, where a short page would leave half of it empty. */
  centred?: boolean;
  children: ReactNode;
}

/** The frame of the sign-in screens that tell what came of a request at their top. */
export function SignInPage({ notice, onHideNotice, centred, children }: SignInPageProps) {
  const { isWide } = useWideLayout();
  return (
    <View style={styles.page}>
      <CRScreen keyboardAware bottomInset={16} contentStyle={centred && isWide && styles.centred}>
        {children}
      </CRScreen>
      {notice ? <Toast message={notice.text} type={notice.type} onHide={onHideNotice} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  centred: { flexGrow: 1, justifyContent: 'center' },
});
