-- What it was translated from: once the form says something else, its author is told.
alter table public.inquira_translations add column original text;

-- Tells of its maker's own records, not of the whole workspace's.
alter table app.webhook_tables add column is_personal boolean not null default false;
update app.webhook_tables set is_personal = true where app = 'inquira';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function claim_work(text[],text[]);

create or replace function app.ask_approval(p_table text, p_record_id uuid, p_steps jsonb, p_is_route boolean default false, p_more jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record constant jsonb := app.approved_record(v, p_record_id);
  v_request_id constant uuid := gen_random_uuid();
  v_named uuid[];
  v_people uuid[];
  v_left uuid;
  v_admin uuid;
  v_rows jsonb := '[]';
  v_step record;
begin
  if app.approval_state(p_table, p_record_id, (v_record ->> 'revision')::int) = 'pending' then
    raise exception 'People are being asked already. Take that back before you ask others.' using errcode = 'PT409', detail = 'asked';
  end if;
  for v_step in select step, n from jsonb_array_elements(p_steps) with ordinality s (step, n) loop
    v_named := array(select distinct app.as_id(id) from jsonb_array_elements_text(app.list(v_step.step -> 'approver_ids')) id);
    continue when v_named = '{}';
    v_people := app.may_approve(v_record, v_named, auth.uid());
    if not p_is_route and cardinality(v_people) < cardinality(v_named) then
      raise exception '% can’t approve this: nobody decides about what they wrote or send.',
        (select string_agg(app.person_label(id), ', ') from unnest(v_named) id where id <> all (v_people)) using errcode = 'PT409', detail = 'own';
    elsif v_step.step ->> 'approval_type' = 'all' then
      for v_left in select person from unnest(v_named) person where not exists (
        select from public.workspace_members where workspace_id = (v_record ->> 'workspace_id')::uuid and user_id = person and role <> 'guest')
      loop
        v_admin := app.admin_to_approve(v_record, auth.uid(), v_named || v_people);
        if v_admin is null then
          raise exception '% has left, and no admin can approve in their place. Have the route changed, then ask again.', app.person_label(v_left)
            using errcode = 'PT409', detail = 'left';
        end if;
        v_people := v_people || v_admin;
      end loop;
    end if;
    if v_people = '{}' then
      v_people := array_remove(array[app.admin_to_approve(v_record, auth.uid())], null);
    end if;
    if v_people = '{}' then
      raise exception 'Nobody is left who could approve this: people don’t decide about what they wrote or send.' using errcode = 'PT409', detail = 'nobody';
    end if;
    v_rows := v_rows || (
      select jsonb_agg(p_more || jsonb_build_object(v.record_column, p_record_id, 'approver_id', id, 'request_id', v_request_id, 'sequence', v_step.n,
        'needs_all', v_step.step ->> 'approval_type' = 'all', 'revision', v_record -> 'revision', 'requested_by', auth.uid(), 'status', 'waiting'))
      from unnest(v_people) id);
  end loop;
  if v_rows = '[]' then raise exception 'Choose who shall approve this.' using errcode = 'PT422'; end if;

  execute format('insert into public.%1$I (%2$s) select %2$s from jsonb_populate_recordset(null::public.%1$I, $1)', p_table,
    (select string_agg(quote_ident(key), ', ') from jsonb_object_keys(v_rows -> 0) key)) using v_rows;
  perform app.tell_of_request(v, v_record, 'approval_requested', '{}', null);
  perform app.ask_next(v, v_record, v_request_id);
  execute format('select %s($1, ''pending'')', v.follows) using p_record_id;
end $$;

create or replace function public.claim_work(p_lanes text[] default '{}', p_kinds text[] default '{}', p_accounts text[] default '{}')
returns setof public.due_work language plpgsql security definer set search_path = '' as $$
declare v public.due_work;
begin
  update public.due_work set status = case when is_lasting then 'waiting' else 'failed' end, last_error = 'It was stopped each time before it could finish.',
    due_at = case when is_lasting then now() + interval '12 hours' else due_at end
  where status = 'running' and due_at <= now() and attempts >= 8;

  loop
    update public.due_work
    set status = 'running', attempts = attempts + 1, due_at = now() + interval '10 minutes'
    where id = (
      select id from public.due_work
      where status in ('waiting', 'running') and due_at <= now()
        and kind <> all (p_kinds) and (lane is null or lane <> all (p_lanes)) and coalesce(payload ->> 'account', '') <> all (p_accounts)
      order by due_at limit 1 for update skip locked
    )
    returning * into v;
    exit when not found;
    begin
      perform app.plan_next_time(v);
      return next v;
      return;
    exception when others then
      perform public.finish_work(v.id, 'Its next time could not be planned: ' || sqlerrm);
    end;
  end loop;

  delete from public.due_work where status = 'done' and updated_at < now() - interval '30 days';
end $$;

select app.offer('public.claim_work(text[],text[],text[])', 'service_role');

create or replace function app.webhooks_by(p_workspace_id uuid, p_user_id uuid) returns text[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table text;
  v_names text[] := '{}';
begin
  for v_table in select webhook_table from app.webhook_tables where not is_personal order by app loop
    execute format('select $3 || array(
      select coalesce(nullif(w ->> ''name'', ''''), nullif(w ->> ''description'', ''''), substring(w ->> ''url'' from ''//([^/]+)''))
      from (select to_jsonb(t) as w from %1$s t where created_by = $2 and url is not null and app.home_of(%1$L, %2$s) = $1) t order by 1)',
      v_table, app.place_sql(v_table)) into v_names using p_workspace_id, p_user_id, v_names;
  end loop;
  return v_names;
end $$;

create or replace function app.queue_deliveries(p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text, p_data jsonb[])
returns uuid[] language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  delete from public.webhook_deliveries where webhook_id = p_webhook_id and created_at < now() - interval '30 days';
  with delivery as (
    insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload)
    select p_app, p_workspace_id, p_webhook_id, p_event, data from unnest(p_data) data returning id
  ), work as (
    insert into public.due_work (kind, payload, occasion)
    select 'webhook-delivery', jsonb_build_object('delivery_id', id, 'lane', p_webhook_id, 'account', p_workspace_id), id::text from delivery
  )
  select array_agg(id) into v_ids from delivery;
  notify due_work;
  return v_ids;
end $$;

create or replace function app.inquira_hand_on(p_workspace_id uuid, p_author_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_next uuid := app.first_here(p_workspace_id, variadic array(
    select user_id from public.inquira_members
    where workspace_id = p_workspace_id and owner_id = p_author_id and role = 'editor' order by created_at, id));
  v_rule public.rules;
  v_former constant text := (select lower(email) from auth.users where id = p_author_id);
begin
  if v_next is null or v_next = p_author_id then
    -- The owner goes, and an admin looks after the workspace.
    select user_id into v_next from public.workspace_members
    where workspace_id = p_workspace_id and user_id <> p_author_id and role in ('owner', 'admin') order by role = 'owner' desc, created_at, user_id limit 1;
  end if;
  delete from public.inquira_members where workspace_id = p_workspace_id and p_author_id in (owner_id, user_id);
  if v_next is null then return; end if;
  -- News of who answers no longer goes to whoever left, but to whom the form has now.
  update public.inquira_forms f set settings = jsonb_set(settings, '{submissionAlertRecipients}', to_jsonb((
    select string_agg(case when lower(trim(r)) = v_former then u.email else trim(r) end, ', ' order by n)
    from unnest(string_to_array(f.settings ->> 'submissionAlertRecipients', ',')) with ordinality e (r, n))))
  from auth.users u
  where u.id = v_next and workspace_id = p_workspace_id and user_id = p_author_id
    and strpos(lower(settings ->> 'submissionAlertRecipients'), v_former) > 0;
  update public.inquira_forms set user_id = v_next where workspace_id = p_workspace_id and user_id = p_author_id;
  -- A webhook tells of all its author's forms. It waits until the next one knows where it sends them.
  if found then
    with passed as (
      update public.inquira_webhooks w set created_by = v_next, is_active = false
      from (select id, is_active from public.inquira_webhooks) before
      where before.id = w.id and workspace_id = p_workspace_id and created_by = p_author_id returning w.id, w.name, before.is_active)
    insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
    select v_next, p_workspace_id, 'inquira', 'webhook_stopped', format('“%s” stopped', name),
      'Whoever made this webhook has left. See where it sends answers, and switch it on: it then tells of all your forms.',
      'warning', 'webhooks', 'inquira_webhooks', array[id]
    from passed where is_active;
  end if;
  -- Nobody but its author sees a workflow, and one that stopped for good would be missed by those who answer.
  for v_rule in
    update public.rules set written_by = v_next where workspace_id = p_workspace_id and app = 'inquira' and written_by = p_author_id returning *
  loop
    if v_rule.is_active then perform app.stop_rule_of_former(v_rule.id); end if;
  end loop;
  update public.inquira_trash set deleted_by = v_next
  where deleted_by = p_author_id and form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id and user_id = v_next);
end $$;

create or replace function app.postara_tell(p_account_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  with told as (
    insert into public.postara_deliveries (account_id, webhook_id, event_type, payload)
    select account_id, id, p_event, p_data from public.postara_webhooks
    where account_id = p_account_id and is_enabled and (event_types = '{}' or p_event = any (event_types)) returning id
  )
  insert into public.due_work (kind, payload) select 'postara-webhook', jsonb_build_object('delivery_id', id, 'account', p_account_id) from told;
  if found then notify due_work; end if;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_history('public.inquira_webhooks', 'inquira', 'webhook', 'name', 'webhooks');
