/** Every service that the server answers. */
import './chat.ts';
import './feed.ts';
import './community.ts';
import './login.ts';
import './branches.ts';
import './ledger.ts';
import './notices.ts';
import './people.ts';
import './home.ts';
