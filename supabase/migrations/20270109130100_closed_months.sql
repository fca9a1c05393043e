-- What was won or lost keeps what it was worth on its day, and how likely it was before.
alter table public.dealwright_deals
  add column closed_probability int check (closed_probability between 0 and 100),
  -- By its currency, that of the sums, and the day.
  add column closed_rates jsonb not null default '{}';
create index on public.dealwright_deals (workspace_id, lower(trim(contact_email)));
create index on public.ledgra_fx_rates (quote_currency, rate_date) where company_id is null;

-- Which stage took over the deals of one that is gone.
create table public.dealwright_former_stages (
  id uuid primary key,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  stage_id uuid not null references public.dealwright_stages (id) on delete cascade
);
create index on public.dealwright_former_stages (stage_id);
create index on public.dealwright_former_stages (workspace_id);
select app.protect_workspace('public.dealwright_former_stages');
select app.only_read('public.dealwright_former_stages');

create table public.dealwright_merges (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  kind text not null check (kind in ('deals', 'contacts', 'companies')),
  -- What stayed: its id, or a company's name.
  record text not null,
  title text not null,
  -- How the others were called.
  former text[] not null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  undone_at timestamptz
);
create index on public.dealwright_merges (workspace_id, created_at desc);
select app.protect_workspace('public.dealwright_merges');
select app.only_read('public.dealwright_merges');
select app.announce('public.dealwright_merges', 'public.dealwright_settings', 'public.dealwright_exchange_rates');

-- Each row that a merge changed or added, kept for as long as the merge can be taken back.
create table public.dealwright_merge_changes (
  id bigint generated always as identity primary key,
  merge_id uuid not null references public.dealwright_merges (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  table_name text not null,
  record jsonb not null,
  -- Nothing for a row that came with the merge.
  former jsonb,
  merged jsonb not null
);
create index on public.dealwright_merge_changes (merge_id);
create index on public.dealwright_merge_changes (workspace_id);
select app.protect_workspace('public.dealwright_merge_changes');
select app.only_read('public.dealwright_merge_changes');

-- Comments and people's own fields wait on the device as deals do. A value has the same id on every device.
alter table public.dealwright_deal_comments add foreign key (workspace_id) references public.workspaces (id) on delete cascade;
select app.keep_list('public.dealwright_deal_comments', 'workspace_id');
alter table public.dealwright_deal_custom_values add column id uuid,
  add foreign key (workspace_id) references public.workspaces (id) on delete cascade;
alter table public.dealwright_deal_custom_values disable trigger user;
update public.dealwright_deal_custom_values set id = encode(substr(sha256(convert_to(deal_id || ' ' || field_id, 'UTF8')), 1, 16), 'hex')::uuid;
alter table public.dealwright_deal_custom_values enable trigger user;
alter table public.dealwright_deal_custom_values alter column id set default gen_random_uuid(), alter column id set not null, add unique (id);
select app.keep_list('public.dealwright_deal_custom_values', 'workspace_id');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function dealwright_rates(uuid);

create or replace function app.dealwright_last_stage(p_pipeline_id uuid) returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.dealwright_stages where pipeline_id = p_pipeline_id order by position desc, id desc limit 1
$$;

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_is_moved boolean := true;
  v_stage public.dealwright_stages;
  v_last_id uuid;
  v_rated text;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
    new.closed_rates := '{}';
  else
    new.closed_rates := old.closed_rates;
    if not app.is_quiet() then
      new.created_at := old.created_at;
      new.stage_entered_at := old.stage_entered_at;
      new.closed_stage_id := old.closed_stage_id;
      new.closed_probability := old.closed_probability;
    end if;
    v_is_moved := new.stage_id <> old.stage_id;
  end if;

  if v_is_moved or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where workspace_id = new.workspace_id and id in (
      -- Written without a connection, it may name a stage whose deals went on in another one meanwhile.
      new.stage_id, (select stage_id from public.dealwright_former_stages where id = new.stage_id and workspace_id = new.workspace_id))
    order by id = new.stage_id desc limit 1;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.stage_id := v_stage.id;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  v_last_id := app.dealwright_last_stage(new.pipeline_id);
  -- Whatever leads into the last stage wins the deal: left open there, it would count as still to be sold.
  if v_is_moved and new.stage_id = v_last_id and new.outcome = v_was and v_was <> 'won' and not app.is_quiet()
    and not (tg_op = 'INSERT' and new.is_imported)
    and exists (select from public.dealwright_stages where pipeline_id = new.pipeline_id and id <> v_last_id)
  then
    new.outcome := 'won';
  end if;

  if v_was = 'open' and new.outcome = 'open' then
    if tg_op = 'UPDATE' and v_is_moved and not app.is_quiet() then new.stage_entered_at := now(); end if;
  elsif v_was = 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
    if tg_op = 'UPDATE' then new.closed_probability := old.probability; end if;
  elsif new.outcome <> v_was and new.outcome <> 'won' and not v_is_moved then
    -- Back to where it was closed, unless somebody chose another stage.
    select id into new.stage_id from public.dealwright_stages
    where pipeline_id = new.pipeline_id and (id <> v_last_id or id = old.stage_id)
    order by id <> v_last_id desc, id = coalesce(old.closed_stage_id, old.stage_id) desc, position desc, id desc limit 1;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- The time between doesn't count.
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.probability := coalesce(old.closed_probability, case when new.probability = old.probability then 50 else new.probability end);
    new.closed_stage_id := null;
    new.closed_probability := null;
    new.closed_at := null;
    new.outcome_reason := null;
  elsif new.outcome <> v_was then
    new.closed_at := coalesce(new.closed_at, now());
    -- Why it was lost is no reason for its being won.
    if v_was <> 'open' and new.outcome_reason is not distinct from old.outcome_reason then new.outcome_reason := null; end if;
    if not (tg_op = 'INSERT' and new.is_imported) then
      new.probability := case new.outcome when 'won' then 100 else 0 end;
      if new.outcome = 'won' then new.stage_id := v_last_id; end if;
    end if;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;
  new.outcome_when_deleted := case when new.deleted_at is null or tg_op = 'INSERT' then null
    when old.deleted_at is null then old.outcome else old.outcome_when_deleted end;

  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  else
    -- What a closed deal was worth stays, also for whoever reopens it for a correction, or returns to a former currency.
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    v_rated := concat_ws(' ', new.currency, new.closed_currency, app.dealwright_day(new.workspace_id, new.closed_at));
    new.closed_rate := coalesce((new.closed_rates ->> v_rated)::numeric,
      app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, app.dealwright_day(new.workspace_id, new.closed_at)));
    if new.closed_rate is not null and new.currency <> new.closed_currency then
      new.closed_rates := new.closed_rates || jsonb_build_object(v_rated, new.closed_rate);
    end if;
  end if;
  return new;
end $$;

create or replace function app.dealwright_identify_value() returns trigger language plpgsql set search_path = '' as $$
begin
  new.id := encode(substr(sha256(convert_to(new.deal_id || ' ' || new.field_id, 'UTF8')), 1, 16), 'hex')::uuid;
  return new;
end $$;

create or replace function app.dealwright_link_contact() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.deleted_at is not null or trim(new.email) = ''
    or tg_op = 'UPDATE' and (old.email, old.deleted_at) is not distinct from (new.email, new.deleted_at) then return null; end if;
  update public.dealwright_deals d set contact_id = new.id
  where d.workspace_id = new.workspace_id and lower(trim(d.contact_email)) = lower(trim(new.email)) and (d.contact_id is null
    or not exists (select from public.dealwright_contacts where id = d.contact_id and deleted_at is null));
  update public.dealwright_email_sends set contact_id = new.id
  where workspace_id = new.workspace_id and lower(to_email) = lower(trim(new.email)) and contact_id is null;
  return null;
end $$;

create or replace function app.dealwright_take(p_workspace_id uuid, p_source text, p_kind text, p_rows jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_table constant text := 'public.dealwright_' || case p_kind when 'activity' then 'activities' else p_kind || 's' end;
  v_row jsonb;
  v_values jsonb;
  v_link public.dealwright_outside_records;
  v_now jsonb;
  v_typed jsonb;
  v_change jsonb;
  v_columns text;
  v_title text;
  v_counts jsonb := '{"created": 0, "updated": 0, "errors": 0}';
  v_action text;
  v_reason text;
begin
  for v_row in select * from jsonb_array_elements(p_rows) loop
    v_values := v_row -> 'values';
    v_title := coalesce(v_values ->> 'title', nullif(v_values ->> 'name', ''), v_values ->> 'email', '');
    v_action := null;
    v_now := null;
    begin
      select * into v_link from public.dealwright_outside_records
      where workspace_id = p_workspace_id and source = p_source and kind = p_kind and outside_id = v_row ->> 'id' for update;
      if v_link.record_id is null then
        -- Somebody entered it here by hand already: only what is empty there is filled.
        select id into v_link.record_id from public.dealwright_contacts
        where p_kind = 'contact' and workspace_id = p_workspace_id and deleted_at is null and email <> '' and lower(email) = lower(v_values ->> 'email')
        union all select id from public.dealwright_pipelines
        where p_kind = 'pipeline' and workspace_id = p_workspace_id and lower(name) = lower(v_values ->> 'name')
        union all select id from public.dealwright_stages
        where p_kind = 'stage' and pipeline_id::text = v_values ->> 'pipeline_id' and lower(name) = lower(v_values ->> 'name') limit 1;
        if v_link.record_id is null then
          v_link.record_id := gen_random_uuid();
          v_values := v_values || jsonb_build_object('id', v_link.record_id, 'workspace_id', p_workspace_id);
          select string_agg(quote_ident(key), ', ') into v_columns from jsonb_object_keys(v_values) key;
          execute format('insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)', v_table, v_columns) using v_values;
          -- There, deals are won in any stage; here, the last one is theirs.
          if p_kind = 'pipeline' then
            insert into public.dealwright_stages (workspace_id, pipeline_id, name, color, position)
            values (p_workspace_id, v_link.record_id, 'Won', '#10b981', 1000000);
          end if;
          v_action := 'created';
          v_link.written := v_row -> 'values';
        else
          execute format('select to_jsonb(r) from %s r where id = $1', v_table) into v_now using v_link.record_id;
          select coalesce(jsonb_object_agg(key, v_now -> key), '{}') into v_link.written from jsonb_object_keys(v_values) key
          where coalesce(v_now ->> key, '') = '';
        end if;
        insert into public.dealwright_outside_records (workspace_id, source, kind, outside_id, record_id, written)
        values (p_workspace_id, p_source, p_kind, v_row ->> 'id', v_link.record_id, v_link.written);
      end if;

      if v_action is null then
        execute format('select to_jsonb(r) from %s r where id = $1 and workspace_id = $2', v_table) into v_now using v_link.record_id, p_workspace_id;
        if v_now is not null and v_now ->> 'deleted_at' is null then
          execute format('select to_jsonb(jsonb_populate_record(null::%s, $1))', v_table) into v_typed using v_link.written;
          select jsonb_object_agg(key, value), string_agg(quote_ident(key), ', ') into v_change, v_columns from jsonb_each(v_values)
          where v_link.written ? key and value <> v_link.written -> key and v_now -> key = v_typed -> key;
          if v_change is not null then
            execute format('update %1$s set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $1)) where id = $2', v_table, v_columns)
            using v_change, v_link.record_id;
            update public.dealwright_outside_records set written = written || v_change
            where workspace_id = p_workspace_id and source = p_source and kind = p_kind and outside_id = v_row ->> 'id';
            v_action := 'updated';
          end if;
        end if;
      end if;
      v_reason := null;
    exception when others then
      -- One record that can't be stored holds up none of the others, and is named.
      v_action := 'error';
      v_reason := sqlerrm;
    end;
    if v_action is not null then
      v_counts := jsonb_set(v_counts, array[case v_action when 'error' then 'errors' else v_action end],
        to_jsonb((v_counts ->> case v_action when 'error' then 'errors' else v_action end)::int + 1));
      insert into public.dealwright_import_log (workspace_id, action, entity_type, details, pipedrive_id)
      values (p_workspace_id, v_action, p_kind, left(concat_ws(': ', nullif(v_title, ''), v_reason), 500), v_row ->> 'id');
    end if;
  end loop;
  return v_counts;
end $$;

create or replace function app.dealwright_begin_merge(p_workspace_id uuid, p_kind text, p_record text, p_title text, p_former text[]) returns void
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.dealwright_merges (workspace_id, kind, record, title, former)
  values (p_workspace_id, p_kind, p_record, p_title, p_former) returning id into v_id;
  perform set_config('app.merge', v_id::text, true), set_config('app.is_quiet', 'on', true);
end $$;

create or replace function app.dealwright_end_merge() returns void language sql security definer set search_path = '' as $$
  select set_config('app.merge', '', true), set_config('app.is_quiet', '', true)
$$;

create or replace function app.dealwright_note_merge() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) end;
  v_new constant jsonb := to_jsonb(new);
begin
  insert into public.dealwright_merge_changes (merge_id, workspace_id, table_name, record, former, merged)
  select current_setting('app.merge')::uuid, new.workspace_id, tg_table_name,
    (select jsonb_object_agg(name, v_new -> name) from unnest(tg_argv[0:]) name),
    case when tg_op = 'UPDATE' then jsonb_object_agg(key, v_old -> key) end, jsonb_object_agg(key, value)
  from jsonb_each(v_new) where key <> 'updated_at' and value is distinct from v_old -> key having count(*) > 0;
  return null;
end $$;

create or replace function public.dealwright_undo_merge(p_merge_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_merge public.dealwright_merges;
  v public.dealwright_merge_changes;
  v_row text;
  v_now jsonb;
  v_columns text;
begin
  select * into v_merge from public.dealwright_merges where id = p_merge_id for update;
  perform app.dealwright_require(v_merge.workspace_id, 'editor');
  if v_merge.undone_at is not null or not exists (select from public.dealwright_merge_changes where merge_id = p_merge_id) then
    raise exception 'This can’t be taken back any more.' using errcode = 'PT404';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in select * from public.dealwright_merge_changes where merge_id = p_merge_id order by id desc loop
    select string_agg(format('%I = ($1 ->> %L)::uuid', key, key), ' and ') into v_row from jsonb_object_keys(v.record) key;
    execute format('select to_jsonb(t) from public.%I t where %s', v.table_name, v_row) into v_now using v.record;
    if v.former is null then
      if v_now @> v.merged then execute format('delete from public.%I where %s', v.table_name, v_row) using v.record; end if;
      continue;
    end if;
    select string_agg(quote_ident(key), ', ') into v_columns from jsonb_each(v.merged) where value = v_now -> key;
    if v_columns is not null then
      execute format('update public.%1$I set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $2)) where %3$s',
        v.table_name, v_columns, v_row) using v.record, v.former;
    end if;
  end loop;
  -- Series of mails that ended with the merge go on.
  perform app.dealwright_wake_run(r.id, r.deal_id, greatest(r.due_at, now())) from public.dealwright_merge_changes c
  join public.dealwright_runs r on r.id = (c.record ->> 'id')::uuid and r.status = 'active'
  where c.merge_id = p_merge_id and c.table_name = 'dealwright_runs' and c.merged ->> 'status' = 'ended';
  perform app.dealwright_count_engagement((record ->> 'id')::uuid) from public.dealwright_merge_changes
  where merge_id = p_merge_id and table_name = 'dealwright_deals';
  update public.dealwright_merges set undone_at = now() where id = p_merge_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_undo_merge(uuid)', 'authenticated');

create or replace function public.dealwright_merge_contacts(p_primary_id uuid, p_duplicate_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_contacts;
  v_found uuid[];
begin
  select * into v_primary from public.dealwright_contacts where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary contact not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A contact can’t be merged into itself.' using errcode = 'PT422';
  end if;
  select coalesce(array_agg(id), '{}') into v_found from (
    select id from public.dealwright_contacts
    where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null order by id for update) c;
  if v_found = '{}' then return 0; end if;
  perform app.dealwright_begin_merge(v_primary.workspace_id, 'contacts', p_primary_id::text, coalesce(nullif(v_primary.name, ''), v_primary.email),
    array(select coalesce(nullif(name, ''), email) from public.dealwright_contacts where id = any (v_found)));
  -- A second name, address or number has no field of its own. It can be read in the history of what they bought.
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  select c.workspace_id, (
      select d.id from public.dealwright_deals d
      where d.contact_id in (c.id, v_primary.id) and d.workspace_id = c.workspace_id and d.deleted_at is null
      order by d.contact_id = c.id desc, d.created_at desc limit 1),
    'note', left('Merged contact: ' || coalesce(nullif(c.name, ''), c.email), 1000), concat_ws(E'\n', nullif(c.email, ''), nullif(c.phone, '')), now(), auth.uid()
  from public.dealwright_contacts c
  where c.workspace_id = v_primary.workspace_id and c.id = any (v_found)
    and (lower(c.email) not in ('', lower(v_primary.email)) or c.phone not in ('', v_primary.phone)
      or v_primary.name <> '' and app.name_key(c.name) not in ('', app.name_key(v_primary.name)));
  update public.dealwright_deals set contact_id = v_primary.id, contact_name = v_primary.name, contact_email = v_primary.email
  where workspace_id = v_primary.workspace_id and contact_id = any (v_found);
  -- Those that only carry an address of theirs.
  update public.dealwright_deals set contact_id = v_primary.id
  where workspace_id = v_primary.workspace_id and contact_id is null and lower(trim(contact_email)) in (
    select lower(trim(email)) from public.dealwright_contacts where id = any (v_found || v_primary.id) and email <> '');
  update public.dealwright_email_sends set contact_id = v_primary.id
  where workspace_id = v_primary.workspace_id and contact_id = any (v_found);
  -- What only a duplicate knew isn't lost; what the primary says itself stays.
  update public.dealwright_contacts p set
    name = coalesce(nullif(p.name, ''), d.name, ''), email = coalesce(nullif(p.email, ''), d.email, ''),
    phone = coalesce(nullif(p.phone, ''), d.phone, ''), company = coalesce(nullif(p.company, ''), d.company, ''),
    company_id = coalesce(p.company_id, d.company_id), avatar_url = coalesce(p.avatar_url, d.avatar_url),
    tags = p.tags || array(select distinct tag from public.dealwright_contacts c, unnest(c.tags) tag
      where c.workspace_id = p.workspace_id and c.id = any (v_found) and tag <> all (p.tags))
  from (
    select min(nullif(name, '')) as name, min(nullif(email, '')) as email, min(nullif(phone, '')) as phone,
      min(nullif(company, '')) as company, min(company_id) as company_id, min(avatar_url) as avatar_url
    from public.dealwright_contacts where workspace_id = v_primary.workspace_id and id = any (v_found)) d
  where p.id = v_primary.id;
  update public.dealwright_contacts set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (v_found);
  update public.dealwright_contacts set deleted_at = now(), merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and id = any (v_found);
  perform app.dealwright_end_merge();
  return cardinality(v_found);
end $$;

select app.offer('public.dealwright_merge_contacts(uuid,uuid[])', 'authenticated');

create or replace function public.dealwright_merge_deals(p_primary_id uuid, p_duplicate_ids uuid[], p_fields jsonb default '{}') returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_deals;
  v_found uuid[];
  v_table text;
  v_columns text;
begin
  select * into v_primary from public.dealwright_deals where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary deal not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A deal can’t be merged into itself.' using errcode = 'PT422';
  end if;
  select coalesce(array_agg(id), '{}') into v_found from (
    select id from public.dealwright_deals
    where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null order by id for update) d;
  if v_found = '{}' then return 0; end if;
  perform app.dealwright_begin_merge(v_primary.workspace_id, 'deals', p_primary_id::text, v_primary.title,
    array(select title from public.dealwright_deals where id = any (v_found)));

  -- One customer doesn't get two series of mails.
  update public.dealwright_runs set status = 'ended'
  where deal_id = any (v_found) and kind = 'sequence' and status = 'active'
    and exists (select from public.dealwright_runs where deal_id = v_primary.id and kind = 'sequence' and status = 'active');
  foreach v_table in array array['activities', 'deal_comments', 'deal_attachments', 'deal_shares', 'email_sends', 'runs'] loop
    execute format('update public.%I set deal_id = $1 where workspace_id = $2 and deal_id = any ($3)', 'dealwright_' || v_table)
    using v_primary.id, v_primary.workspace_id, v_found;
  end loop;
  insert into public.dealwright_deal_custom_values (deal_id, field_id, workspace_id, value)
  select distinct on (field_id) v_primary.id, field_id, workspace_id, value from public.dealwright_deal_custom_values
  where deal_id = any (v_found) order by field_id, updated_at desc
  on conflict do nothing;
  -- What the duplicates said themselves can be read in the deal's history.
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  select workspace_id, v_primary.id, 'note', left('Merged: ' || title, 1000),
    concat_ws(E'\n\n', concat_ws(' ', trim_scale(value)::text, currency), nullif(contact_email, ''), nullif(notes, '')), now(), auth.uid()
  from public.dealwright_deals where id = any (v_found);
  perform app.dealwright_count_engagement(id) from unnest(v_found || v_primary.id) id;

  select string_agg(quote_ident(key), ', ') into v_columns from jsonb_object_keys(p_fields) key
  where key in ('title', 'value', 'currency', 'company_name', 'company_id', 'contact_id', 'contact_name', 'contact_email', 'priority', 'probability');
  if v_columns is not null then
    execute format('update public.dealwright_deals set (%1$s) = (select %1$s from jsonb_populate_record(null::public.dealwright_deals, $1)) where id = $2', v_columns)
    using p_fields, v_primary.id;
  end if;
  update public.dealwright_deals set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (v_found);
  update public.dealwright_deals set deleted_at = now(), merged_into = v_primary.id where id = any (v_found);
  perform app.dealwright_end_merge();
  return cardinality(v_found);
end $$;

select app.offer('public.dealwright_merge_deals(uuid,uuid[],jsonb)', 'authenticated');

create or replace function public.dealwright_merge_companies(p_workspace_id uuid, p_name text, p_company_id text, p_duplicate_names text[])
returns int language plpgsql security definer set search_path = '' as $$
declare
  v_deals int;
  v_contacts int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform app.dealwright_begin_merge(p_workspace_id, 'companies', p_name, p_name, p_duplicate_names);
  update public.dealwright_deals set company_name = p_name, company_id = p_company_id
  where workspace_id = p_workspace_id and company_name = any (p_duplicate_names);
  get diagnostics v_deals = row_count;
  update public.dealwright_contacts set company = p_name, company_id = p_company_id
  where workspace_id = p_workspace_id and company = any (p_duplicate_names);
  get diagnostics v_contacts = row_count;
  perform app.dealwright_end_merge();
  if v_deals + v_contacts > 0 then perform app.dealwright_note(p_workspace_id, 'merged', 'company', null, p_name); end if;
  return v_deals + v_contacts;
end $$;

select app.offer('public.dealwright_merge_companies(uuid,text,text,text[])', 'authenticated');

create or replace function app.dealwright_keep_deleted(p_pipeline_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set (pipeline_id, stage_id) = (
    select pipeline_id, id from public.dealwright_stages where pipeline_id = p_target_id order by position, id limit 1)
  where pipeline_id = p_pipeline_id;
  select app.dealwright_hand_on_stage(s.id, (select id from public.dealwright_stages where pipeline_id = p_target_id order by position, id limit 1))
  from public.dealwright_stages s
  where s.pipeline_id = p_pipeline_id and not exists (select from public.dealwright_former_stages where id = s.id);
$$;

create or replace function app.dealwright_hand_on_stage(p_source_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_former_stages set stage_id = p_target_id where stage_id = p_source_id;
  insert into public.dealwright_former_stages (id, workspace_id, stage_id)
  select p_source_id, workspace_id, id from public.dealwright_stages where id = p_target_id
  on conflict (id) do update set stage_id = excluded.stage_id;
$$;

create or replace function app.dealwright_place_stage() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_place int;
begin
  update public.dealwright_stages set position = position + 1 where id = app.dealwright_last_stage(new.pipeline_id)
  returning position - 1 into v_place;
  new.position := coalesce(v_place, new.position);
  return new;
end $$;

create or replace function app.dealwright_replace_stage(p_workspace_id uuid, p_source_id uuid, p_target_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.dealwright_deals set stage_id = p_target_id, pipeline_id = (select pipeline_id from public.dealwright_stages where id = p_target_id)
  where stage_id = p_source_id;
  update public.dealwright_deals set closed_stage_id = p_target_id where workspace_id = p_workspace_id and closed_stage_id = p_source_id;
  select app.dealwright_hand_on_stage(p_source_id, p_target_id);
  update public.dealwright_activities set stage_id = p_target_id where workspace_id = p_workspace_id and stage_id = p_source_id;
  update public.dealwright_stage_triggers set stage_id = p_target_id where stage_id = p_source_id;
  update public.dealwright_outside_records set record_id = p_target_id where workspace_id = p_workspace_id and record_id = p_source_id;
  -- But for whoever signed a rule: a stage can be added under any id, also under somebody's.
  update public.dealwright_settings set value = regexp_replace(value::text, '(?<!"written_by": ")' || p_source_id, p_target_id::text, 'g')::jsonb
  where workspace_id = p_workspace_id and strpos(value::text, p_source_id::text) > 0;
$$;

create or replace function app.dealwright_daily_rate(p_from text, p_to text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  select value from (
    (select r.rate_date, coalesce(o.rate, 1) / r.rate as value from public.ledgra_fx_rates r
      left join public.ledgra_fx_rates o on o.company_id is null and o.rate_date = r.rate_date and o.base_currency = r.base_currency and o.quote_currency = p_to
      where r.company_id is null and r.quote_currency = p_from and r.rate_date <= p_day and (r.base_currency = p_to or o.rate is not null)
      order by r.rate_date desc, r.base_currency <> p_to, r.base_currency limit 1)
    union all
    (select r.rate_date, coalesce(o.rate, 1) / r.rate from public.ledgra_fx_rates r
      left join public.ledgra_fx_rates o on o.company_id is null and o.rate_date = r.rate_date and o.base_currency = r.base_currency and o.quote_currency = p_to
      where r.company_id is null and r.quote_currency = p_from and r.rate_date > p_day and (r.base_currency = p_to or o.rate is not null)
      order by r.rate_date, r.base_currency <> p_to, r.base_currency limit 1)
    union all
    (select rate_date, rate from public.ledgra_fx_rates
      where company_id is null and base_currency = p_from and quote_currency = p_to and rate_date <= p_day order by rate_date desc limit 1)
    union all
    (select rate_date, rate from public.ledgra_fx_rates
      where company_id is null and base_currency = p_from and quote_currency = p_to and rate_date > p_day order by rate_date limit 1)
  ) known order by abs(rate_date - p_day), rate_date limit 1
$$;

create or replace function app.dealwright_rate(p_workspace_id uuid, p_from text, p_to text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  with own as (
    select from_currency as source, to_currency as target, rate, 1 as place from public.dealwright_exchange_rates where workspace_id = p_workspace_id
    union all select to_currency, from_currency, 1 / rate, 2 from public.dealwright_exchange_rates where workspace_id = p_workspace_id
  )
  select case when p_from = p_to then 1 else coalesce(
    (select rate from own where source = p_from and target = p_to order by place limit 1),
    (select a.rate * b.rate from own a join own b on b.source = a.target
      where a.source = p_from and b.target = p_to order by a.place + b.place, a.target limit 1),
    app.dealwright_daily_rate(p_from, p_to, p_day),
    -- One that the daily rates don't know, by the workspace's rate into one that they do.
    (select worth from own cross join lateral (select rate * app.dealwright_daily_rate(target, p_to, p_day) as worth) w
      where source = p_from and worth is not null order by place, target limit 1),
    (select worth from own cross join lateral (select rate * app.dealwright_daily_rate(p_from, source, p_day) as worth) w
      where target = p_to and worth is not null order by place, source limit 1)
  ) end
$$;

create or replace function public.dealwright_rate_closed(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_rated constant text[] := array(select code from unnest(app.dealwright_currencies(p_workspace_id)) code
    where app.dealwright_rate(p_workspace_id, code, v_base, current_date) is not null);
  v_count int;
begin
  perform set_config('app.is_quiet', 'on', true);
  -- The rate itself follows from the row.
  update public.dealwright_deals set closed_currency = v_base where id in (
    select id from public.dealwright_deals
    where workspace_id = p_workspace_id and outcome <> 'open' and deleted_at is null and currency = any (v_rated)
      and (closed_rate is null or closed_currency is distinct from v_base) limit 1000);
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  return v_count = 1000;
end $$;

select app.offer('public.dealwright_rate_closed(uuid)', 'service_role');

create or replace function app.dealwright_plan_rates() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('dealwright-closed', now(), jsonb_build_object('workspace_id', new.workspace_id));
  return null;
end $$;

create or replace function public.dealwright_rates(p_workspace_id uuid) returns table (currency text, rate numeric, base text)
language plpgsql security definer set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_used text[];
  v_missing text;
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  v_used := app.dealwright_currencies(p_workspace_id);
  if v_used <> '{}' and not v_used <@ array[v_base] then
    select string_agg(' ' || code, '' order by code) into v_missing from unnest(v_used) code
    where app.dealwright_rate(p_workspace_id, code, v_base, current_date) is null;
    -- Once a day, and once more for a currency that came later: its deals would be missing in all sums until tomorrow.
    perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', v_base, 'used', v_used, 'workspace_id', p_workspace_id),
      now(), p_workspace_id || ' ' || v_base || ' ' || (now() at time zone 'UTC')::date || coalesce(v_missing, ''));
  end if;
  return query select known.code, known.value, v_base from (
    select code, app.dealwright_rate(p_workspace_id, code, v_base, current_date) as value from unnest(v_used) code) known
  where known.value is not null;
end $$;

select app.offer('public.dealwright_rates(uuid)', 'authenticated');

create or replace function app.dealwright_snapshot_of(p_pipeline_id uuid) returns void
language sql security definer set search_path = '' as $$
  with deal as (
    select d.stage_id, d.outcome, d.probability, to_char(case d.outcome when 'open' then d.expected_close_date
        when 'won' then app.dealwright_day(d.workspace_id, d.closed_at) end, 'YYYY-MM') as month,
      d.value * coalesce(case when d.closed_currency = base.code then d.closed_rate end, app.dealwright_rate(
        d.workspace_id, d.currency, base.code, app.dealwright_day(d.workspace_id, coalesce(d.closed_at, now()))), 0) as value
    from public.dealwright_deals d join public.dealwright_pipelines p on p.id = d.pipeline_id
    cross join lateral (select app.dealwright_currency(p.workspace_id) as code) base
    where d.pipeline_id = p_pipeline_id and d.deleted_at is null
  )
  insert into public.dealwright_pipeline_snapshots (workspace_id, pipeline_id, snapshot_date, currency, forecast, stage_data, total_deals,
    total_value, weighted_value, open_deals, won_deals, lost_deals, won_value, win_rate)
  select p.workspace_id, p.id, app.dealwright_day(p.workspace_id), app.dealwright_currency(p.workspace_id), (
      select coalesce(jsonb_agg(jsonb_build_object('month', month, 'expected', expected) order by month), '[]') from (
        -- What was won before is in no month to come.
        select month, sum(case outcome when 'won' then value else value * probability / 100 end) as expected from deal
        where month >= to_char(app.dealwright_day(p.workspace_id), 'YYYY-MM')
          and month < to_char(app.dealwright_day(p.workspace_id) + interval '12 months', 'YYYY-MM')
        group by 1) m), (
      select coalesce(jsonb_agg(jsonb_build_object('stageId', s.id, 'dealCount', f.count, 'value', f.value) order by s.position), '[]')
      from public.dealwright_stages s cross join lateral (
        select count(*) as count, coalesce(sum(value), 0) as value from deal where stage_id = s.id and outcome = 'open') f
      where s.pipeline_id = p.id),
    t.total, t.value, t.weighted, t.open, t.won, t.lost, t.won_value, coalesce(round(t.won * 100.0 / nullif(t.won + t.lost, 0)), 0)
  from public.dealwright_pipelines p cross join (
    select count(*) as total, coalesce(sum(value) filter (where outcome = 'open'), 0) as value,
      coalesce(sum(value * probability / 100) filter (where outcome = 'open'), 0) as weighted,
      count(*) filter (where outcome = 'open') as open, count(*) filter (where outcome = 'won') as won,
      count(*) filter (where outcome = 'lost') as lost, coalesce(sum(value) filter (where outcome = 'won'), 0) as won_value
    from deal) t
  where p.id = p_pipeline_id
  on conflict (pipeline_id, snapshot_date) do update set currency = excluded.currency, forecast = excluded.forecast, stage_data = excluded.stage_data, total_deals = excluded.total_deals,
    total_value = excluded.total_value, weighted_value = excluded.weighted_value, open_deals = excluded.open_deals,
    won_deals = excluded.won_deals, lost_deals = excluded.lost_deals, won_value = excluded.won_value, win_rate = excluded.win_rate
$$;

create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '30 days' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '30 days';
  delete from public.dealwright_merge_changes c using public.dealwright_merges m
  where m.id = c.merge_id and m.workspace_id = p_workspace_id and m.created_at < now() - interval '30 days';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and m.role <> 'guest' and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function public.dealwright_act(p_key_id uuid, p_action text, p_body jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_key public.dealwright_api_keys;
  v_deal public.dealwright_deals;
  v_contact public.dealwright_contacts;
  v_stage_id uuid;
  v_owner_id uuid;
  v_at timestamptz;
  v_id uuid;
begin
  select * into v_key from public.dealwright_api_keys where id = p_key_id;
  -- Whoever made the key answers for what comes through it, as long as they are here.
  select user_id into v_owner_id from public.workspace_members where workspace_id = v_key.workspace_id and user_id = v_key.created_by;

  if p_body ? 'deal_id' then
    select * into v_deal from public.dealwright_deals
    where id = app.dealwright_current('public.dealwright_deals', (p_body ->> 'deal_id')::uuid, v_key.workspace_id)
      and workspace_id = v_key.workspace_id and deleted_at is null and (v_key.scopes = '{}' or pipeline_id::text = any (v_key.scopes)) for update;
    if v_deal.id is null then raise exception 'This key opens no such deal.' using errcode = 'PT404'; end if;
  end if;

  -- Pounds that were stored as euros would be noticed by nobody.
  if p_body ->> 'currency' <> coalesce(v_deal.currency, app.dealwright_currency(v_key.workspace_id)) then
    raise exception 'currency: This deal is in %, and a program can’t bring another one.', coalesce(v_deal.currency, app.dealwright_currency(v_key.workspace_id))
      using errcode = 'PT422';
  end if;

  case p_action
    when 'create_deal' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      perform app.dealwright_take_currency(v_key.workspace_id);
      select * into v_contact from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'contact_email'))
      order by created_at limit 1;
      insert into public.dealwright_deals (workspace_id, pipeline_id, stage_id, title, value, currency, priority, owner_id, contact_id, contact_name,
        contact_email, company_name, company_id, expected_close_date, notes, source_id, position)
      select v_key.workspace_id, s.pipeline_id, s.id, p_body ->> 'title', coalesce((p_body ->> 'value')::numeric, 0),
        app.dealwright_currency(v_key.workspace_id), coalesce(p_body ->> 'priority', 'medium'), v_owner_id, v_contact.id,
        coalesce(p_body ->> 'contact_name', v_contact.name), coalesce(p_body ->> 'contact_email', v_contact.email),
        coalesce(p_body ->> 'company_name', v_contact.company), coalesce(p_body ->> 'company_id', v_contact.company_id),
        (p_body ->> 'expected_close_date')::date, p_body ->> 'notes',
        -- By its id, which stays when it is renamed, or its name.
        (select id from public.dealwright_sources
          where workspace_id = v_key.workspace_id and lower(trim(p_body ->> 'source')) in (id::text, lower(name)) limit 1),
        (select coalesce(max(position), 0) + 1 from public.dealwright_deals where stage_id = s.id)
      from public.dealwright_stages s where s.id = v_stage_id
      returning * into v_deal;
    when 'update_deal' then
      update public.dealwright_deals set
        title = coalesce(p_body ->> 'title', title), value = coalesce((p_body ->> 'value')::numeric, value),
        priority = coalesce(p_body ->> 'priority', priority), outcome = coalesce(p_body ->> 'outcome', outcome),
        notes = case when p_body ? 'notes' then p_body ->> 'notes' else notes end
      where id = v_deal.id returning * into v_deal;
    when 'move_deal_stage' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      update public.dealwright_deals set stage_id = v_stage_id where id = v_deal.id and stage_id <> v_stage_id;
      select * into v_deal from public.dealwright_deals where id = v_deal.id;
    when 'create_contact' then
      -- Sent twice, it is the same person.
      select id into v_id from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'email'))
      order by created_at limit 1;
      if v_id is not null then return jsonb_build_object('contact_id', v_id); end if;
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company, company_id)
      values (v_key.workspace_id, p_body ->> 'name', coalesce(trim(p_body ->> 'email'), ''), coalesce(p_body ->> 'phone', ''),
        coalesce(p_body ->> 'company', ''), p_body ->> 'company_id') returning id into v_id;
      return jsonb_build_object('contact_id', v_id);
    when 'log_activity' then
      v_at := coalesce((p_body ->> 'scheduled_at')::timestamptz, now());
      insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_key.workspace_id, v_deal.id, coalesce(p_body ->> 'type', 'note'), p_body ->> 'title', coalesce(p_body ->> 'description', ''),
        v_at, case when v_at <= now() then v_at end, v_owner_id) returning id into v_id;
      return jsonb_build_object('activity_id', v_id, 'deal_id', v_deal.id);
  end case;
  return jsonb_build_object('deal_id', v_deal.id, 'pipeline_id', v_deal.pipeline_id, 'stage_id', v_deal.stage_id, 'outcome', v_deal.outcome);
end $$;

select app.offer('public.dealwright_act(uuid,text,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger link_contact after insert or update on public.dealwright_contacts for each row execute function app.dealwright_link_contact();
create trigger place before insert on public.dealwright_stages for each row
  when (current_user = 'authenticated') execute function app.dealwright_place_stage();
create trigger plan_rates after insert or update on public.dealwright_settings for each row
  when (new.key = 'currency') execute function app.dealwright_plan_rates();
create trigger plan_rates after insert or update on public.dealwright_exchange_rates for each row execute function app.dealwright_plan_rates();
do $$
declare v_table text;
begin
  foreach v_table in array array['deals', 'contacts', 'activities', 'deal_comments', 'deal_attachments', 'deal_shares', 'email_sends', 'runs'] loop
    execute format($q$create trigger note_merge after insert or update on public.%I for each row
      when (coalesce(current_setting('app.merge', true), '') <> '') execute function app.dealwright_note_merge('id')$q$, 'dealwright_' || v_table);
  end loop;
end $$;
create trigger identify before insert on public.dealwright_deal_custom_values for each row execute function app.dealwright_identify_value();
create trigger note_merge after insert or update on public.dealwright_deal_custom_values for each row
  when (coalesce(current_setting('app.merge', true), '') <> '') execute function app.dealwright_note_merge('deal_id', 'field_id');

-- What is there already: closed deals keep the rate that they have, and get one where none was known.
alter table public.dealwright_deals disable trigger user;
update public.dealwright_deals set closed_rates = jsonb_build_object(
  concat_ws(' ', currency, closed_currency, app.dealwright_day(workspace_id, closed_at)), closed_rate)
where closed_rate is not null and currency <> closed_currency;
update public.dealwright_deals d set contact_id = c.id
from (select distinct on (workspace_id, lower(trim(email))) id, workspace_id, lower(trim(email)) as email from public.dealwright_contacts
  where trim(email) <> '' and deleted_at is null order by workspace_id, lower(trim(email)), created_at, id) c
where d.contact_id is null and d.workspace_id = c.workspace_id and lower(trim(d.contact_email)) = c.email;
alter table public.dealwright_deals enable trigger user;
select app.wake_work('dealwright-closed', now(), jsonb_build_object('workspace_id', workspace_id))
from public.dealwright_deals where outcome <> 'open' group by workspace_id;
-- Pipelines from elsewhere have no stage for what was won.
insert into public.dealwright_stages (workspace_id, pipeline_id, name, color, position)
select r.workspace_id, r.record_id, 'Won', '#10b981', 1000000 from public.dealwright_outside_records r
join public.dealwright_pipelines p on p.id = r.record_id
where r.kind = 'pipeline' and not exists (
  select from public.dealwright_stages s where s.id = app.dealwright_last_stage(r.record_id) and s.name ~* '\mwon\M')
group by r.workspace_id, r.record_id;
