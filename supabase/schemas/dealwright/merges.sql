-- Each merge is one transaction: it happens whole or not at all. Duplicates stay hidden for a while and hand on what
-- is still written to them.

-- From here on, everything that changes is noted, so that the merge can be taken back.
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

-- What a merge did to a row. The arguments are the columns by which it is known.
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

-- Takes a merge back, row by row. What somebody has changed since stays as it is.
create or replace function public.dealwright_undo_merge(p_merge_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_merge public.dealwright_merges;
  v public.dealwright_merge_changes;
  v_row text;
  v_now jsonb;
  v_columns text;
  v_later text;
begin
  select * into v_merge from public.dealwright_merges where id = p_merge_id for update;
  perform app.dealwright_require(v_merge.workspace_id, 'editor');
  if v_merge.undone_at is not null or not exists (select from public.dealwright_merge_changes where merge_id = p_merge_id) then
    raise exception 'This can’t be taken back any more.' using errcode = 'PT404';
  end if;
  -- What came back now would still count as part of the record into which all of it went later.
  select m.title into v_later from public.dealwright_merge_changes c
  join public.dealwright_merge_changes l on l.workspace_id = c.workspace_id and l.table_name = c.table_name and l.record = c.record and l.id > c.id and l.merge_id <> c.merge_id
    and exists (select from unnest(array['merged_into', 'deal_id', 'contact_id']) key where c.merged ? key and l.merged ? key)
  join public.dealwright_merges m on m.id = l.merge_id and m.undone_at is null
  where c.merge_id = p_merge_id order by l.id desc limit 1;
  if v_later is not null then
    raise exception 'This was merged into “%” later. Take that merge back first.', v_later using errcode = 'PT409';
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

-- The fields are those that were chosen from the duplicates.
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

-- A company is its name, so the records that say another spelling get this one.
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

-- The mapping names a stage of the target for each stage of the source that holds deals.
create or replace function public.dealwright_merge_pipelines(p_target_id uuid, p_source_id uuid, p_stages jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v record;
begin
  select workspace_id into v_workspace_id from public.dealwright_pipelines where id = p_source_id for update;
  perform app.dealwright_require(v_workspace_id, 'admin');
  if p_target_id = p_source_id or not exists (select from public.dealwright_pipelines where id = p_target_id and workspace_id = v_workspace_id) then
    raise exception 'Choose another pipeline of this workspace.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in
    select s.id as source, t.id as target from public.dealwright_stages s
    join public.dealwright_stages t on t.id::text = p_stages ->> s.id::text and t.pipeline_id = p_target_id
    where s.pipeline_id = p_source_id
  loop
    perform app.dealwright_replace_stage(v_workspace_id, v.source, v.target);
  end loop;
  if exists (select from public.dealwright_deals where pipeline_id = p_source_id and deleted_at is null) then
    raise exception 'A stage that holds deals has no place in the other pipeline yet. Choose one for each.' using errcode = 'PT422';
  end if;
  -- What came into it from forms, programs and another CRM goes on into the other one, or requests would be lost unseen.
  update public.dealwright_api_keys set scopes = array_replace(scopes, p_source_id::text, p_target_id::text) where workspace_id = v_workspace_id;
  update public.dealwright_outside_records set record_id = p_target_id where workspace_id = v_workspace_id and record_id = p_source_id;
  perform app.dealwright_keep_deleted(p_source_id, p_target_id);
  delete from public.dealwright_pipelines where id = p_source_id;
  perform set_config('app.is_quiet', '', true);
end $$;
select app.offer('public.dealwright_merge_pipelines(uuid,uuid,jsonb)', 'authenticated');

-- Closes forgotten deals. It is clean-up, not news: nobody is told and no rule acts.
create or replace function public.dealwright_close_forgotten(p_workspace_id uuid, p_deal_ids uuid[], p_reason text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set outcome = 'lost', outcome_reason = nullif(trim(p_reason), ''), closed_at = now()
  where workspace_id = p_workspace_id and id = any (p_deal_ids) and outcome = 'open' and deleted_at is null;
  get diagnostics v_count = row_count;
  update public.dealwright_runs set status = 'ended' where workspace_id = p_workspace_id and deal_id = any (p_deal_ids) and status = 'active';
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;
select app.offer('public.dealwright_close_forgotten(uuid,uuid[],text)', 'authenticated');
