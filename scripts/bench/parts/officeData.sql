-- A year of a company of 200, as its apps would have left it: 45,000 entries, 28,000 bank lines, 15,000 pages and
-- 300 sheets of 1,000 rows, or as many times less as asked for.
set session_replication_role = replica;

insert into public.ledgra_companies (id, workspace_id, name, base_currency)
values (md5('company')::uuid, :workspace, 'Northwind', 'EUR');
insert into public.ledgra_accounts (id, company_id, code, name, account_type)
select md5('account' || n)::uuid, md5('company')::uuid, (1000 + n)::text, 'Account ' || n, case when n % 2 = 0 then 'asset' else 'expense' end
from generate_series(0, 99) n;
insert into public.ledgra_journal_entries (id, company_id, date, description, is_posted, entry_number)
select md5('entry' || n)::uuid, md5('company')::uuid, date '2026-01-01' + n % 365, 'Delivery ' || n, true, 'JE-' || n
from generate_series(1, 45000 / :less) n;
insert into public.ledgra_journal_lines (journal_entry_id, company_id, account_id, debit, credit, base_debit, base_credit)
select md5('entry' || n)::uuid, md5('company')::uuid, md5('account' || ((n * side) % 100))::uuid,
  case side when 1 then n else 0 end, case side when 1 then 0 else n end, case side when 1 then n else 0 end, case side when 1 then 0 else n end
from generate_series(1, 45000 / :less) n, generate_series(1, 2) side;
insert into public.ledgra_bank_accounts (id, company_id, account_name, account_id, currency)
values (md5('bank')::uuid, md5('company')::uuid, 'Current account', md5('account0')::uuid, 'EUR');
insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, amount, txn_type, description)
select md5('company')::uuid, md5('bank')::uuid, date '2026-01-01' + n % 365, n, case when n % 3 = 0 then 'credit' else 'debit' end, 'Card payment ' || n
from generate_series(1, 28000 / :less) n;

insert into public.pages (id, workspace_id, title, created_by)
select md5('page' || n)::uuid, :workspace, 'Meeting ' || n, :owner from generate_series(1, 15000 / :less) n;
insert into public.databases (id, page_id, name) select md5('table' || n)::uuid, md5('page' || n)::uuid, 'Sheet ' || n from generate_series(1, 300 / :less) n;
insert into public.database_properties (id, database_id, name, type, position)
select md5('property' || n || '.' || k)::uuid, md5('table' || n)::uuid, 'Column ' || k, 'text', k
from generate_series(1, 300 / :less) n, generate_series(1, 8) k;
insert into public.database_rows (id, database_id, position, data)
select md5('row' || n || '.' || r)::uuid, md5('table' || n)::uuid, r,
  (select jsonb_object_agg(md5('property' || n || '.' || k)::uuid, 'Value ' || r * k) from generate_series(1, 8) k)
from generate_series(1, 300 / :less) n, generate_series(1, 1000) r;

set session_replication_role = default;
analyze;
