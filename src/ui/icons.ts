/*
 * Maps the icon names used in the application to the components that draw them, and derives the
 * type of valid names from that map. Most drawings come from lucide, while Telegram's is a local
 * component. Some drawings have two names: 'left' and 'chevron-left' are both ChevronLeft, 'phone'
 * and 'smartphone' both Smartphone, 'error' and 'alert-circle' both CircleAlert. Replacing a
 * drawing therefore means changing each of its entries. Inside this module File and Image mean the
 * drawings and hide the global classes of the same names.
 */
import Activity from 'lucide-react-native/icons/activity';
import Apple from 'lucide-react-native/icons/apple';
import ArrowLeft from 'lucide-react-native/icons/arrow-left';
import ArrowLeftRight from 'lucide-react-native/icons/arrow-left-right';
import ArrowRight from 'lucide-react-native/icons/arrow-right';
import BatteryCharging from 'lucide-react-native/icons/battery-charging';
import Bell from 'lucide-react-native/icons/bell';
import BellRing from 'lucide-react-native/icons/bell-ring';
import Calendar from 'lucide-react-native/icons/calendar';
import Camera from 'lucide-react-native/icons/camera';
import ChartNoAxesCombined from 'lucide-react-native/icons/chart-no-axes-combined';
import Check from 'lucide-react-native/icons/check';
import CheckCheck from 'lucide-react-native/icons/check-check';
import ChevronDown from 'lucide-react-native/icons/chevron-down';
import ChevronLeft from 'lucide-react-native/icons/chevron-left';
import ChevronRight from 'lucide-react-native/icons/chevron-right';
import ChevronUp from 'lucide-react-native/icons/chevron-up';
import Circle from 'lucide-react-native/icons/circle';
import CircleAlert from 'lucide-react-native/icons/circle-alert';
import CircleCheck from 'lucide-react-native/icons/circle-check';
import Clock from 'lucide-react-native/icons/clock';
import Copy from 'lucide-react-native/icons/copy';
import CreditCard from 'lucide-react-native/icons/credit-card';
import Download from 'lucide-react-native/icons/download';
import Ellipsis from 'lucide-react-native/icons/ellipsis';
import ExternalLink from 'lucide-react-native/icons/external-link';
import File from 'lucide-react-native/icons/file';
import FileText from 'lucide-react-native/icons/file-text';
import Flame from 'lucide-react-native/icons/flame';
import Gift from 'lucide-react-native/icons/gift';
import Globe from 'lucide-react-native/icons/globe';
import Headset from 'lucide-react-native/icons/headset';
import House from 'lucide-react-native/icons/house';
import HouseWifi from 'lucide-react-native/icons/house-wifi';
import Image from 'lucide-react-native/icons/image';
import Info from 'lucide-react-native/icons/info';
import Key from 'lucide-react-native/icons/key';
import Languages from 'lucide-react-native/icons/languages';
import Laptop from 'lucide-react-native/icons/laptop';
import ListFilter from 'lucide-react-native/icons/list-filter';
import Lock from 'lucide-react-native/icons/lock';
import LogOut from 'lucide-react-native/icons/log-out';
import Mail from 'lucide-react-native/icons/mail';
import MonitorSmartphone from 'lucide-react-native/icons/monitor-smartphone';
import Moon from 'lucide-react-native/icons/moon';
import PanelTop from 'lucide-react-native/icons/panel-top';
import Paperclip from 'lucide-react-native/icons/paperclip';
import Pencil from 'lucide-react-native/icons/pencil';
import Play from 'lucide-react-native/icons/play';
import Plus from 'lucide-react-native/icons/plus';
import Power from 'lucide-react-native/icons/power';
import RefreshCw from 'lucide-react-native/icons/refresh-cw';
import RotateCcw from 'lucide-react-native/icons/rotate-ccw';
import Route from 'lucide-react-native/icons/route';
import ScrollText from 'lucide-react-native/icons/scroll-text';
import Search from 'lucide-react-native/icons/search';
import Send from 'lucide-react-native/icons/send';
import Settings from 'lucide-react-native/icons/settings';
import Shield from 'lucide-react-native/icons/shield';
import ShieldCheck from 'lucide-react-native/icons/shield-check';
import Smartphone from 'lucide-react-native/icons/smartphone';
import Split from 'lucide-react-native/icons/split';
import Star from 'lucide-react-native/icons/star';
import Tablet from 'lucide-react-native/icons/tablet';
import Ticket from 'lucide-react-native/icons/ticket';
import Trash2 from 'lucide-react-native/icons/trash-2';
import TriangleAlert from 'lucide-react-native/icons/triangle-alert';
import Tv from 'lucide-react-native/icons/tv';
import Upload from 'lucide-react-native/icons/upload';
import User from 'lucide-react-native/icons/user';
import Wrench from 'lucide-react-native/icons/wrench';
import X from 'lucide-react-native/icons/x';
import Zap from 'lucide-react-native/icons/zap';
import { Telegram } from './Telegram';

/**
 * The drawings by the names that screens use. Each is imported by its own path: the icon set as a whole
 * weighs more than the rest of the application.
 */
export const ICONS = {
  activity: Activity,
  'alert-circle': CircleAlert,
  apple: Apple,
  'arrow-left': ArrowLeft,
  'arrow-left-right': ArrowLeftRight,
  'arrow-right': ArrowRight,
  'battery-charging': BatteryCharging,
  bell: Bell,
  'bell-ring': BellRing,
  calendar: Calendar,
  camera: Camera,
  'chart-no-axes-combined': ChartNoAxesCombined,
  check: Check,
  'check-check': CheckCheck,
  'check-circle': CircleCheck,
  'chevron-down': ChevronDown,
  'chevron-left': ChevronLeft,
  'chevron-right': ChevronRight,
  'chevron-up': ChevronUp,
  circle: Circle,
  clock: Clock,
  copy: Copy,
  'credit-card': CreditCard,
  devices: MonitorSmartphone,
  download: Download,
  'edit-2': Pencil,
  ellipsis: Ellipsis,
  error: CircleAlert,
  'external-link': ExternalLink,
  file: File,
  'file-text': FileText,
  flame: Flame,
  gift: Gift,
  globe: Globe,
  headset: Headset,
  home: House,
  'house-wifi': HouseWifi,
  image: Image,
  info: Info,
  key: Key,
  language: Languages,
  laptop: Laptop,
  left: ChevronLeft,
  'list-filter': ListFilter,
  lock: Lock,
  'log-out': LogOut,
  mail: Mail,
  moon: Moon,
  'panel-top': PanelTop,
  paperclip: Paperclip,
  phone: Smartphone,
  play: Play,
  plus: Plus,
  power: Power,
  'refresh-cw': RefreshCw,
  right: ChevronRight,
  'rotate-ccw': RotateCcw,
  route: Route,
  'scroll-text': ScrollText,
  search: Search,
  send: Send,
  settings: Settings,
  shield: Shield,
  'shield-check': ShieldCheck,
  smartphone: Smartphone,
  split: Split,
  star: Star,
  tablet: Tablet,
  telegram: Telegram,
  ticket: Ticket,
  'trash-2': Trash2,
  tv: Tv,
  upload: Upload,
  user: User,
  warning: TriangleAlert,
  wrench: Wrench,
  x: X,
  zap: Zap,
};

/**
 * Taken from the keys of ICONS, so adding an entry there makes its name valid and removing one
 * turns each typed use of it into a compile error. The type doesn't exist at run time: a string
 * from elsewhere has to be checked with Object.hasOwn, since `in` or a bare lookup would also
 * accept inherited names such as 'constructor'. Object.keys returns plain strings, which is why
 * code that walks the table casts them to IconName[].
 */
export type IconName = keyof typeof ICONS;
