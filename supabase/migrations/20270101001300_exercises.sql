-- Exercises that wait for a decision, and the cost of grants on its way to the finance ledger.

-- ---------------------------------------------------------------- exercise requests

create table public.sharewick_exercise_requests (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  grant_id uuid not null,
  shares bigint not null check (shares > 0),
  fmv_at_request numeric not null default 0 check (fmv_at_request >= 0),
  strike_price_at_request numeric not null default 0 check (strike_price_at_request >= 0),
  payment_method text not null default 'cash',
  requested_by_email text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'declined', 'cancelled')),
  decision_reason text,
  requested_at timestamptz not null default now(),
  decided_at timestamptz,
  decided_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (grant_id, company_id) references public.sharewick_option_grants (id, company_id) on delete cascade
);
select app.protect_company('public.sharewick_exercise_requests', 'people', 'requested_by_email');
-- A request is decided by the function "sharewick-exercise-action" alone.
revoke insert, update, delete on public.sharewick_exercise_requests from authenticated;
grant insert (company_id, grant_id, shares, fmv_at_request, strike_price_at_request, payment_method, requested_by_email)
  on public.sharewick_exercise_requests to authenticated;
select app.touches('public.sharewick_exercise_requests');
create index on public.sharewick_exercise_requests (company_id, requested_at desc, id);
create index on public.sharewick_exercise_requests (grant_id);

-- The price is the grant's and the value the latest one known, whatever the request says.
create function app.price_exercise() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  select g.strike_price, coalesce(
    (select v.fmv_per_share from public.sharewick_valuations v
     where v.company_id = g.company_id and v.status = 'active' and v.valuation_date <= current_date
     order by v.valuation_date desc, v.created_at desc limit 1),
    nullif(g.current_fmv, 0), g.grant_date_fmv, 0)
  into new.strike_price_at_request, new.fmv_at_request
  from public.sharewick_option_grants g where g.id = new.grant_id and g.company_id = new.company_id;
  return new;
end $$;
create trigger price_exercise before insert on public.sharewick_exercise_requests
  for each row execute function app.price_exercise();
create trigger sign_decision before update of status on public.sharewick_exercise_requests
  for each row execute function app.sign_decision();

-- ---------------------------------------------------------------- postings for the finance ledger

alter table public.sharewick_companies add unique (id, workspace_id);

create table public.sharewick_journal_postings (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  sharewick_company_id uuid not null,
  ledgra_company_id uuid,
  kind text not null check (kind in ('sbc_expense', 'sbc_reversal')),
  scope text not null default 'period' check (scope in ('period', 'grant')),
  period_year integer not null check (period_year between 1900 and 2200),
  period_month integer not null check (period_month between 1 and 12),
  amount numeric not null check (amount > 0),
  currency text not null check (currency ~ '^[A-Z]{3}$'),
  status text not null default 'pending' check (status in ('pending', 'posted', 'failed')),
  payload jsonb not null default '{}' check (jsonb_typeof(payload) = 'object'),
  error_message text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (sharewick_company_id, workspace_id) references public.sharewick_companies (id, workspace_id)
    on update cascade on delete cascade
);
select app.protect_workspace('public.sharewick_journal_postings');
-- What people earn follows the company's own levels, too.
create policy by_level on public.sharewick_journal_postings as restrictive to authenticated
  using (sharewick_company_id = any ((select app.my_companies('people'))::uuid[]))
  with check (sharewick_company_id = any ((select app.my_companies('people', true))::uuid[]));
-- Queued by people, posted by the ledger, and never deleted.
revoke insert, update, delete on public.sharewick_journal_postings from authenticated;
grant insert (
  workspace_id, sharewick_company_id, ledgra_company_id, kind, scope, period_year, period_month, amount, currency,
  status, payload
) on public.sharewick_journal_postings to authenticated;
create policy queued_first on public.sharewick_journal_postings as restrictive for insert to authenticated
  with check (status = 'pending');
select app.touches('public.sharewick_journal_postings');
create index on public.sharewick_journal_postings
  (sharewick_company_id, period_year desc, period_month desc, created_at desc);
create unique index reversed_once on public.sharewick_journal_postings ((payload ->> 'reverses'));
-- Each posting says how many its month had before it. Of two people who queue the same month at the
-- same moment only one succeeds.
create unique index queued_once on public.sharewick_journal_postings
  (sharewick_company_id, period_year, period_month, (payload ->> 'earlier'));

select app.announce('public.sharewick_exercise_requests', 'public.sharewick_journal_postings');
