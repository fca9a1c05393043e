-- Rounds whose SAFE conversions wait for approval, the written consents of the board, and a trail
-- of every change.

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

-- Written by the function "sharewick-change-cap-table" alone, together with the change of the cap table.
create function public.sharewick_write_closing(p_company_id uuid, p_user_id uuid, p_plan jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform public.sharewick_write_plan(p_company_id, p_user_id, p_plan);
  perform app.write_rows('public.sharewick_round_closings', p_company_id, p_plan -> 'closings');
  perform app.write_rows('public.sharewick_safe_conversion_requests', p_company_id, p_plan -> 'conversionRequests');
end $$;
select app.offer('public.sharewick_write_closing(uuid, uuid, jsonb)', 'service_role');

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
revoke insert, update, delete on public.sharewick_round_closings, public.sharewick_safe_conversion_requests
  from authenticated;
select app.protect_company('public.sharewick_board_consents', 'records');

create index on public.sharewick_round_closings (company_id, created_at desc, id);
create index on public.sharewick_safe_conversion_requests (company_id, created_at desc, id);
create index on public.sharewick_board_consents (company_id, created_at desc, id);

select app.announce(
  'public.sharewick_round_closings', 'public.sharewick_safe_conversion_requests', 'public.sharewick_board_consents'
);

-- ---------------------------------------------------------------- every change leaves a trace

-- Many rows added at once, as by an import, are one entry. What a company starts with is no change.
create function app.log_added() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_words text := replace(tg_argv[0], '_', ' ');
begin
  insert into public.sharewick_audit_log (company_id, entity_type, entity_id, action, summary)
  select company_id, tg_argv[0], case when count(*) = 1 then min(id::text)::uuid end, 'create',
    case when count(*) = 1 then 'Added ' || v_words || ': ' || min(to_jsonb(added) ->> tg_argv[1])
      else 'Added ' || count(*) || ' entries: ' || v_words end
  from added
  where exists (select from public.sharewick_companies c where c.id = company_id and c.created_at < now())
  group by company_id;
  return null;
end $$;

-- The values before and after. Columns that other entries tell of, or that only follow, are left out.
create function app.log_changed() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old jsonb := to_jsonb(old);
  v_new jsonb := case when tg_op = 'UPDATE' then to_jsonb(new) end;
  v_subject text := replace(tg_argv[0], '_', ' ') || coalesce(': ' || (coalesce(v_new, v_old) ->> tg_argv[1]), '');
  v_fields text[];
begin
  if tg_op = 'UPDATE' then
    select array_agg(key order by key) into v_fields from jsonb_each(v_new)
    where value is distinct from v_old -> key
      and key <> all (tg_argv[2]::text[] || array['created_at', 'updated_at']);
    if v_fields is null then return null; end if;
    select jsonb_object_agg(key, v_old -> key), jsonb_object_agg(key, v_new -> key) into v_old, v_new
    from unnest(v_fields) key;
  end if;
  insert into public.sharewick_audit_log
    (company_id, entity_type, entity_id, action, summary, before_data, after_data, changed_fields)
  -- A company that is being deleted has no log left to keep.
  select id, tg_argv[0], old.id, lower(tg_op), case tg_op when 'UPDATE' then 'Changed ' else 'Removed ' end || v_subject,
    v_old, v_new, coalesce(v_fields, '{}')
  from public.sharewick_companies where id = old.company_id;
  return null;
end $$;

do $$
declare v record;
begin
  for v in select * from (values
    ('sharewick_share_classes', 'share_class', 'name', '{archived_at,issued_shares}'),
    ('sharewick_shareholders', 'shareholder', 'name', '{archived_at,share_class_id}'),
    ('sharewick_funding_rounds', 'round', 'name', '{}'),
    ('sharewick_safes', 'safe', 'investor_name', '{archived_at}'),
    ('sharewick_warrants', 'warrant', 'holder_name', '{archived_at}'),
    ('sharewick_option_grants', 'grant', 'recipient_name', '{}'),
    ('sharewick_board_seats', 'board_seat', 'director_name', '{}'),
    ('sharewick_board_consents', 'board_consent', 'title', '{}'),
    ('sharewick_transactions', 'transaction', 'description', '{}')
  ) as t (name, type, label, ignored)
  loop
    execute format('create trigger log_changed after update or delete on public.%I
      for each row execute function app.log_changed(%L, %L, %L)', v.name, v.type, v.label, v.ignored);
    -- The ledger itself tells which transactions were added.
    continue when v.type = 'transaction';
    execute format('create trigger log_added after insert on public.%I referencing new table as added
      for each statement execute function app.log_added(%L, %L)', v.name, v.type, v.label);
  end loop;
end $$;
