-- Rounds whose SAFE conversions wait for approval, and the written consents of the board.

-- ---------------------------------------------------------------- moments of a status

-- Keeps the moment at which a record reached a status, and forgets it when the record leaves it.
create function app.stamp_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_status text := tg_argv[0];
  v_column text := tg_argv[1];
  v_moment timestamptz := to_jsonb(new) ->> v_column;
begin
  v_moment := case when new.status = v_status then coalesce(v_moment, now()) end;
  return jsonb_populate_record(new, jsonb_build_object(v_column, v_moment));
end $$;

create trigger stamp_conversion before insert or update of status on public.sharewick_safes
  for each row execute function app.stamp_status('converted', 'converted_at');

-- ---------------------------------------------------------------- closings that wait for approval

-- All that was entered to close a round, so that it is still there when the last conversion is approved.
create table public.sharewick_round_closings (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  round_id uuid not null,
  request jsonb not null check (jsonb_typeof(request) = 'object'),
  requested_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (id, company_id),
  foreign key (round_id, company_id) references public.sharewick_funding_rounds (id, company_id) on delete cascade
);
create index on public.sharewick_round_closings (round_id);

-- One SAFE that is to become shares. One without a closing was converted by a round that closed at once.
create table public.sharewick_safe_conversion_requests (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  closing_id uuid,
  round_id uuid,
  safe_id uuid,
  status text not null default 'pending' check (status in ('pending', 'approved', 'declined', 'withdrawn')),
  proposed_shares bigint not null check (proposed_shares > 0),
  proposed_price_per_share numeric not null check (proposed_price_per_share >= 0),
  shareholder_name text,
  shareholder_email text,
  decision_reason text,
  requested_by uuid default auth.uid() references auth.users (id) on delete set null,
  decided_by uuid references auth.users (id) on delete set null,
  decided_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.sharewick_safe_conversion_requests');
select app.link('public.sharewick_safe_conversion_requests', 'closing_id', 'public.sharewick_round_closings');
select app.link('public.sharewick_safe_conversion_requests', 'round_id', 'public.sharewick_funding_rounds');
select app.link('public.sharewick_safe_conversion_requests', 'safe_id', 'public.sharewick_safes');

create function app.sign_decision() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status <> 'pending' and new.decided_at is null then
    new.decided_at := now();
    new.decided_by := auth.uid();
  end if;
  return new;
end $$;
create trigger sign_decision before insert or update of status on public.sharewick_safe_conversion_requests
  for each row execute function app.sign_decision();

-- ---------------------------------------------------------------- consents of the board

create table public.sharewick_board_consents (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null references public.sharewick_companies (id) on delete cascade,
  title text not null check (trim(title) <> ''),
  description text,
  subject_type text not null default 'company',
  subject_id uuid,
  status text not null default 'draft' check (status in ('draft', 'circulated', 'approved', 'declined')),
  effective_date date,
  approved_at timestamptz,
  body_markdown text,
  document_url text,
  required_signers integer not null default 0 check (required_signers >= 0),
  signers jsonb not null default '[]' check (jsonb_typeof(signers) = 'array'),
  meta jsonb not null default '{}' check (jsonb_typeof(meta) = 'object'),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.sharewick_board_consents');
create trigger stamp_approval before insert or update of status on public.sharewick_board_consents
  for each row execute function app.stamp_status('approved', 'approved_at');

-- ---------------------------------------------------------------- who sees them

select app.protect_company('public.sharewick_round_closings', 'records');
select app.protect_company('public.sharewick_safe_conversion_requests', 'records');
-- Written together with the change of the cap table that they belong to.
revoke insert, update, delete on public.sharewick_round_closings, public.sharewick_safe_conversion_requests
  from authenticated;
select app.protect_company('public.sharewick_board_consents', 'records');

create index on public.sharewick_round_closings (company_id, created_at desc, id);
create index on public.sharewick_safe_conversion_requests (company_id, created_at desc, id);
create index on public.sharewick_board_consents (company_id, created_at desc, id);

select app.announce(
  'public.sharewick_round_closings', 'public.sharewick_safe_conversion_requests', 'public.sharewick_board_consents'
);
