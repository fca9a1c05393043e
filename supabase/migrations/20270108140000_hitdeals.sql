-- Everybody's page holds these, so one of many megabytes would keep thirty people waiting.
alter table public.dealwright_settings add constraint modest_texts check (length(value::text) <= 2000000) not valid;
alter table public.dealwright_contacts add constraint modest_texts check (
  length(tags::text) <= 5000 and length(avatar_url) <= 5000 and length(company_id) <= 5000) not valid;
alter table public.dealwright_deals add constraint modest_labels check (
  length(labels::text) <= 5000 and length(company_id) <= 5000) not valid;
alter table public.dealwright_sources add constraint modest_texts check (greatest(length(name), length(color), length(icon)) <= 500) not valid;
alter table public.dealwright_custom_fields add constraint modest_texts check (length(name) <= 500 and length(options::text) <= 100000) not valid;
alter table public.dealwright_stage_triggers add constraint modest_texts check (length(sequence_config::text) <= 500000) not valid;

-- The list of rules shows each that acts: none is so incomplete that a screen would have to leave it out.
alter table public.dealwright_settings add constraint shown_rules check (key <> 'automations' or not jsonb_path_exists(value, '$[*] ? (
  !(@.id.type() == "string" && @.name.type() == "string" && @.trigger.type() == "string" && @.enabled.type() == "boolean"
    && @.conditions.type() == "array" && @.actions.type() == "array")
  || exists (@.conditions[*] ? (@.type() != "object")) || exists (@.actions[*] ? (@.type() != "object")))')) not valid;

-- Behind "NaN" or "Infinity", no other deal finds its place in a stage.
alter table public.dealwright_deals add constraint finite_position check (abs(position) < 1e300) not valid;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function dealwright_snapshot(uuid);

create or replace function app.dealwright_keep_merged() returns trigger language plpgsql set search_path = '' as $$
begin
  new.merged_into := old.merged_into;
  if old.merged_into is not null then new.deleted_at := old.deleted_at; end if;
  return new;
end $$;

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_stage public.dealwright_stages;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
  elsif not app.dealwright_is_quiet() then
    new.created_at := old.created_at;
    new.stage_entered_at := old.stage_entered_at;
    new.closed_stage_id := old.closed_stage_id;
    if old.outcome = 'open' and new.outcome = 'open' and new.stage_id <> old.stage_id then new.stage_entered_at := now(); end if;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- Back to where it was closed, unless somebody chose another stage. The time between doesn't count.
    if new.stage_id = old.stage_id and exists (
      select from public.dealwright_stages where id = old.closed_stage_id and pipeline_id = new.pipeline_id)
    then
      new.stage_id := old.closed_stage_id;
    end if;
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.closed_stage_id := null;
  elsif v_was = 'open' and new.outcome <> 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.dealwright_is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
  end if;

  if tg_op = 'INSERT' or new.stage_id <> old.stage_id or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where id = new.stage_id and workspace_id = new.workspace_id;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;

  if new.outcome <> v_was then
    if new.outcome = 'open' then
      new.closed_at := null;
      new.outcome_reason := null;
    else
      new.closed_at := coalesce(new.closed_at, now());
      if not (tg_op = 'INSERT' and new.is_imported) then
        new.probability := case new.outcome when 'won' then 100 else 0 end;
        if new.outcome = 'won' then
          select id into new.stage_id from public.dealwright_stages where pipeline_id = new.pipeline_id order by position desc, id desc limit 1;
        end if;
      end if;
    end if;
  end if;
  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  elsif new.outcome <> v_was or new.currency <> old.currency or new.closed_at is distinct from old.closed_at then
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    new.closed_rate := app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, app.dealwright_day(new.workspace_id, new.closed_at));
  else
    new.closed_currency := old.closed_currency;
    new.closed_rate := old.closed_rate;
  end if;
  return new;
end $$;

create or replace function app.dealwright_follow_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_owner constant uuid := case when tg_op = 'UPDATE' then old.owner_id end;
  v_has_moved constant boolean := tg_op = 'UPDATE' and new.stage_id <> old.stage_id;
  v_told constant jsonb := jsonb_build_object('id', new.id, 'title', new.title, 'value', new.value, 'currency', new.currency);
  v_stage text;
begin
  if app.dealwright_is_quiet() or new.merged_into is not null then return null; end if;
  -- Also of a deleted deal, which may come back.
  if v_has_moved then
    select name into v_stage from public.dealwright_stages where id = new.stage_id;
    insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, stage_id, created_by)
    values (new.workspace_id, new.id, 'stage_change', 'Moved to ' || v_stage, now(), new.stage_id, auth.uid());
  end if;
  -- A deleted deal's mails and rules end when the next of them is due, so that "Undo" brings them back as well.
  if new.deleted_at is not null or tg_op = 'INSERT' and new.is_imported then return null; end if;

  if tg_op = 'INSERT' then
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.created', jsonb_build_object('deal', v_told));
    perform app.dealwright_start_rules(new, 'deal_created');
  elsif v_has_moved then
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.stage_changed', jsonb_build_object('deal', v_told, 'stage', v_stage));
    perform app.dealwright_start_rules(new, 'stage_changed');
  end if;
  if new.outcome <> v_was and new.outcome <> 'open' then
    perform app.dealwright_end_runs(new.id, 'sequence');
    perform app.tell_webhooks('dealwright', new.workspace_id, 'deal.' || new.outcome,
      jsonb_build_object('deal', v_told || jsonb_build_object('reason', new.outcome_reason), 'outcome', new.outcome));
    perform app.dealwright_start_rules(new, 'deal_' || new.outcome);
  elsif new.outcome = 'open' and (tg_op = 'INSERT' or v_has_moved) then
    perform app.dealwright_start_triggers(new);
  end if;
  if new.owner_id is distinct from v_owner and new.owner_id is distinct from auth.uid() then
    perform app.dealwright_notify(new.owner_id, new.workspace_id, 'assigned', 'A deal is yours now', new.title, new.id);
  end if;
  return null;
end $$;

create or replace function public.dealwright_merge_contacts(p_primary_id uuid, p_duplicate_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_primary public.dealwright_contacts;
  v_count int;
begin
  select * into v_primary from public.dealwright_contacts where id = p_primary_id and deleted_at is null for update;
  if v_primary.id is null then raise exception 'Primary contact not found' using errcode = 'PT404'; end if;
  perform app.dealwright_require(v_primary.workspace_id, 'editor');
  if p_primary_id = any (p_duplicate_ids) then
    raise exception 'A contact can’t be merged into itself.' using errcode = 'PT422';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  -- A second name, address or number has no field of its own. It can be read in the history of what they bought.
  insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, completed_at, created_by)
  select c.workspace_id, (
      select d.id from public.dealwright_deals d
      where d.contact_id in (c.id, v_primary.id) and d.workspace_id = c.workspace_id and d.deleted_at is null
      order by d.contact_id = c.id desc, d.created_at desc limit 1),
    'note', left('Merged contact: ' || coalesce(nullif(c.name, ''), c.email), 1000), concat_ws(E'\n', nullif(c.email, ''), nullif(c.phone, '')), now(), auth.uid()
  from public.dealwright_contacts c
  where c.workspace_id = v_primary.workspace_id and c.id = any (p_duplicate_ids) and c.deleted_at is null
    and (lower(c.email) not in ('', lower(v_primary.email)) or c.phone not in ('', v_primary.phone)
      or v_primary.name <> '' and app.name_key(c.name) not in ('', app.name_key(v_primary.name)));
  update public.dealwright_deals set contact_id = v_primary.id, contact_name = v_primary.name, contact_email = v_primary.email
  where workspace_id = v_primary.workspace_id and contact_id = any (p_duplicate_ids);
  update public.dealwright_email_sends set contact_id = v_primary.id
  where workspace_id = v_primary.workspace_id and contact_id = any (p_duplicate_ids);
  -- What only a duplicate knew isn't lost; what the primary says itself stays.
  update public.dealwright_contacts p set
    name = coalesce(nullif(p.name, ''), d.name, ''), email = coalesce(nullif(p.email, ''), d.email, ''),
    phone = coalesce(nullif(p.phone, ''), d.phone, ''), company = coalesce(nullif(p.company, ''), d.company, ''),
    company_id = coalesce(p.company_id, d.company_id), avatar_url = coalesce(p.avatar_url, d.avatar_url),
    tags = p.tags || array(select distinct tag from public.dealwright_contacts c, unnest(c.tags) tag
      where c.workspace_id = p.workspace_id and c.id = any (p_duplicate_ids) and tag <> all (p.tags))
  from (
    select min(nullif(name, '')) as name, min(nullif(email, '')) as email, min(nullif(phone, '')) as phone,
      min(nullif(company, '')) as company, min(company_id) as company_id, min(avatar_url) as avatar_url
    from public.dealwright_contacts where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null) d
  where p.id = v_primary.id;
  update public.dealwright_contacts set merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and merged_into = any (p_duplicate_ids);
  update public.dealwright_contacts set deleted_at = now(), merged_into = v_primary.id
  where workspace_id = v_primary.workspace_id and id = any (p_duplicate_ids) and deleted_at is null;
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.dealwright_merge_contacts(uuid,uuid[])', 'authenticated');

create or replace function public.dealwright_merge_companies(p_workspace_id uuid, p_name text, p_company_id text, p_duplicate_names text[])
returns int language plpgsql security definer set search_path = '' as $$
declare
  v_deals int;
  v_contacts int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set company_name = p_name, company_id = p_company_id
  where workspace_id = p_workspace_id and company_name = any (p_duplicate_names);
  get diagnostics v_deals = row_count;
  update public.dealwright_contacts set company = p_name, company_id = p_company_id
  where workspace_id = p_workspace_id and company = any (p_duplicate_names);
  get diagnostics v_contacts = row_count;
  perform set_config('app.is_quiet', '', true);
  if v_deals + v_contacts > 0 then perform app.dealwright_note(p_workspace_id, 'merged', 'company', null, p_name); end if;
  return v_deals + v_contacts;
end $$;

select app.offer('public.dealwright_merge_companies(uuid,text,text,text[])', 'authenticated');

create or replace function app.dealwright_currencies(p_workspace_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(currency), '{}') from (
    select currency from public.dealwright_deals where workspace_id = p_workspace_id
    union select currency from public.dealwright_sources where workspace_id = p_workspace_id
    union select code #>> '{}' from public.dealwright_settings, jsonb_path_query(value, '$.**.currency') code
    where workspace_id = p_workspace_id and key in ('goals', 'automations')) used
  where currency ~ '^[A-Z]{3}$'
$$;

create or replace function public.dealwright_rates(p_workspace_id uuid) returns table (currency text, rate numeric)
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
    perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', v_base, 'used', v_used),
      now(), p_workspace_id || ' ' || v_base || ' ' || (now() at time zone 'UTC')::date || coalesce(v_missing, ''));
  end if;
  return query select known.code, known.value from (
    select code, app.dealwright_rate(p_workspace_id, code, v_base, current_date) as value from unnest(v_used) code) known
  where known.value is not null;
end $$;

select app.offer('public.dealwright_rates(uuid)', 'authenticated');

create or replace function app.dealwright_rename_in_rules() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  -- As the database writes it, whatever the order in which it came.
  v_asked constant text := '"field": "stage", "value": ';
begin
  if exists (select from public.dealwright_stages where workspace_id = new.workspace_id and name = old.name) then return null; end if;
  update public.dealwright_settings
  set value = replace(value::text, v_asked || to_jsonb(old.name), v_asked || to_jsonb(new.name))::jsonb
  where workspace_id = new.workspace_id and key = 'automations' and strpos(value::text, v_asked || to_jsonb(old.name)) > 0;
  return null;
end $$;

create or replace function app.dealwright_remind(p_workspace_id uuid, p_since date) returns void
language sql security definer set search_path = '' as $$
  with today as (
    select app.dealwright_day(p_workspace_id) as day
  ), reminder as (
    -- Whole days of a sensible number: one that can't be read would end every later day's work.
    select r ->> 'type' as type, coalesce(substring(r ->> 'inactivityDays' from '^\d{1,4}')::int, 7) as quiet_days,
      coalesce(substring(r ->> 'closeDateDays' from '^\d{1,4}')::int, 0) * case r ->> 'closeDateDirection' when 'after' then 1 else -1 end as shift,
      coalesce(nullif(r ->> 'notificationMessage', ''), r ->> 'name', 'Look at this deal') as message
    from jsonb_array_elements(coalesce(
      (select app.list(value) from public.dealwright_settings where workspace_id = p_workspace_id and key = 'smartReminders'),
      app.setting_defaults() #> '{dealwright,smartReminders}')) r
    where r -> 'enabled' = 'true' and r ->> 'type' in ('inactivity', 'close_date')
  ), deal as (
    select d.*, app.dealwright_day(p_workspace_id, greatest(d.created_at, (
      select max(coalesce(a.completed_at, a.scheduled_at)) from public.dealwright_activities a
      where a.deal_id = d.id and a.workspace_id = d.workspace_id and a.type <> 'stage_change' and a.deleted_at is null))) as last_day
    from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.outcome = 'open' and d.deleted_at is null and d.owner_id is not null
  )
  select app.dealwright_notify(deal.owner_id, p_workspace_id, 'reminder', reminder.message, deal.title, deal.id)
  from deal cross join reminder cross join today
  where case reminder.type when 'inactivity' then deal.last_day + reminder.quiet_days else deal.expected_close_date + reminder.shift end
    between p_since + 1 and today.day
$$;

create or replace function public.dealwright_change_entry(
  p_workspace_id uuid, p_key text, p_former jsonb default null, p_entry jsonb default null, p_place int default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_usual constant jsonb := app.setting_defaults() #> array['dealwright', p_key];
  v_list jsonb;
  v_at int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  if jsonb_typeof(v_usual) is distinct from 'array' then
    raise exception 'There is no such list.' using errcode = 'PT422';
  elsif p_entry is null and p_former is null then
    raise exception 'There is nothing to add.' using errcode = 'PT422';
  end if;
  insert into public.dealwright_settings (workspace_id, key, value) values (p_workspace_id, p_key, v_usual)
  on conflict (workspace_id, key) do nothing;
  select app.list(value) into v_list from public.dealwright_settings where workspace_id = p_workspace_id and key = p_key for update;

  if p_former is null then
    -- Sent again, an entry is there already.
    if p_entry ? 'id' and exists (select from jsonb_array_elements(v_list) e where e -> 'id' = p_entry -> 'id') then return v_list; end if;
    v_list := v_list || jsonb_build_array(p_entry);
  else
    select n - 1 into v_at from jsonb_array_elements(v_list) with ordinality e (entry, n)
    where case jsonb_typeof(entry) when 'object' then entry - 'written_by' else entry end
      = case jsonb_typeof(p_former) when 'object' then p_former - 'written_by' else p_former end
    order by n - 1 is distinct from p_place, n limit 1;
    if v_at is null then
      raise exception 'Somebody else changed this meanwhile. Look at it again.' using errcode = 'PT409';
    end if;
    v_list := case when p_entry is null then v_list - v_at else jsonb_set(v_list, array[v_at::text], p_entry) end;
  end if;
  if length(v_list::text) > 2000000 then raise exception 'This list is too long.' using errcode = 'PT422'; end if;
  if p_key = 'automations' then
    v_list := app.dealwright_signed_rules(v_list, (select value from public.dealwright_settings where workspace_id = p_workspace_id and key = p_key));
  end if;
  update public.dealwright_settings set value = v_list where workspace_id = p_workspace_id and key = p_key;
  return v_list;
end $$;

select app.offer('public.dealwright_change_entry(uuid,text,jsonb,jsonb,integer)', 'authenticated');

create or replace function app.dealwright_note_closed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.dealwright_is_quiet() then return null; end if;
  perform app.dealwright_note(workspace_id, 'added', 'closed deal', case count(*) when 1 then min(id::text) end,
    case count(*) when 1 then min(title) end, case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
  from added where outcome <> 'open' group by workspace_id;
  return null;
end $$;

create or replace function app.dealwright_note_row() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_row constant jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
begin
  perform app.dealwright_note((v_row ->> 'workspace_id')::uuid, case tg_op when 'INSERT' then 'added' when 'UPDATE' then 'changed' else 'removed' end,
    tg_argv[0], v_row ->> 'id', coalesce(v_row ->> 'name', v_row ->> 'key',
      format('%s %s for 1 %s', v_row ->> 'rate', v_row ->> 'to_currency', v_row ->> 'from_currency')));
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger keep_merged before insert or update on public.dealwright_deals for each row
  when (current_user = 'authenticated') execute function app.dealwright_keep_merged();
create trigger keep_merged before insert or update on public.dealwright_contacts for each row
  when (current_user = 'authenticated') execute function app.dealwright_keep_merged();

-- A deal keeps the rate of the day on which it was closed, also one that stood there for a minute.
create trigger note after insert or delete or update of rate on public.dealwright_exchange_rates
  for each row execute function app.dealwright_note_row('exchange rate');
create trigger note_closed after insert on public.dealwright_deals referencing new table as added
  for each statement execute function app.dealwright_note_closed();

create trigger rename_in_rules after update of name on public.dealwright_stages for each row
  when (new.name <> old.name) execute function app.dealwright_rename_in_rules();
