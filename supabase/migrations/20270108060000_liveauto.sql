-- What people bought before they became readers is found by their address once they are.
create index on public.heraldo_events (workspace_id, email) where subscriber_id is null;
update public.heraldo_events e set subscriber_id = r.id from public.heraldo_subscribers r
where r.workspace_id = e.workspace_id and lower(r.email) = e.email and e.subscriber_id is null;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_automation_gaps(p_automation public.heraldo_automations) returns table (step text, gap text)
language sql stable security definer set search_path = '' as $$
  with step as (
    select n ->> 'id' as id, n ->> 'type' as type, coalesce(asked ->> 'test', n ->> 'kind') as does, nullif(trim(asked ->> 'value'), '') as value, asked, place
    from jsonb_array_elements(p_automation.nodes) with ordinality s (n, place), app.heraldo_asked(n) asked
  ), whole as (
    select case
      when p_automation.nodes = '[]' then 'Add a step first.'
      when app.heraldo_trigger_of(p_automation) in ('tag', 'event', 'segment') and app.heraldo_awaited(p_automation) is null
        then format('Choose the %s that lets readers in.', app.heraldo_trigger_of(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'segment' then (
        select case when count(*) = 0 then 'The segment that lets readers in no longer exists.'
          else max(app.filter_gap('public.heraldo_subscribers', conditions)) end
        from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'subscriber' and app.heraldo_awaited(p_automation) is not null and not exists (
        select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
        then 'The audience that lets readers in no longer exists.'
      when app.heraldo_trigger_of(p_automation) = 'form' and app.heraldo_awaited(p_automation) is not null and not exists (
        select from public.heraldo_forms where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
        then 'The form that lets readers in no longer exists.'
      when p_automation.trigger_config ->> 'exit_condition' = 'goal' and coalesce(p_automation.trigger_config ->> 'goal', '') = ''
        then 'Choose the event that is its goal.'
      when p_automation.trigger_config ->> 'exit_condition' = 'tag_removed'
        and coalesce(nullif(p_automation.trigger_config ->> 'exit_tag', ''), p_automation.trigger_config ->> 'tag', '') = ''
        then 'Choose the tag whose removal ends it.'
      when exists (select from step where type = 'email') and not exists (select from public.heraldo_settings
        where workspace_id = p_automation.workspace_id and trim(company_name) <> '' and trim(company_address) <> '')
        then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    end as gap
  )
  select null, gap from whole where gap is not null
  union all
  select id, gap from (
    select id, place, case
      when type = 'email' then (
        select case when c.id is null then 'Write this email first.' when trim(coalesce(c.subject, '')) = '' then 'This email has no subject line yet.'
          when jsonb_array_length(app.list(c.content -> 'blocks')) = 0 then 'This email is empty.' end
        from (values (1)) one left join public.heraldo_campaigns c
          on c.id::text = asked ->> 'campaign_id' and c.workspace_id = p_automation.workspace_id and c.is_automatic)
      when type = 'delay' then case when coalesce(asked ->> 'delay_value', '') !~ '^0*[1-9]\d{0,3}$' then 'Say how long to wait.' end
      when type = 'condition' then case
        when does is null or does not in ('opened', 'clicked', 'tag', 'event', 'segment') then 'Choose what is tested.'
        when does in ('tag', 'event', 'segment') and value is null then format('Choose the %s that is tested.', does)
        when does = 'segment' and not exists (select from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The segment that is tested no longer exists.' end
      when type = 'action' then case
        when does is null or does not in ('add_tag', 'remove_tag', 'set_stage', 'add_to_audience') then 'Choose what is done.'
        when value is null then 'Say which one.'
        when does = 'add_to_audience' and not exists (select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The audience no longer exists.' end
      else format('Nothing here does “%s”.', type)
    end as gap from step
  ) s where gap is not null
$$;

create or replace function app.heraldo_guard_automation() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_gap text;
begin
  -- The canvas finds a step by its id.
  select coalesce(jsonb_agg(case when coalesce(n ->> 'id', '') = '' then n || jsonb_build_object('id', 'step-' || gen_random_uuid()) else n end order by place), '[]')
  into new.nodes from jsonb_array_elements(new.nodes) with ordinality s (n, place) where jsonb_typeof(n) = 'object';
  if (select count(distinct n ->> 'id') < count(*) from jsonb_array_elements(new.nodes) n) then
    raise exception 'Two steps have the same id.' using errcode = '22023';
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.stats := '{"total_entries": 0, "active_contacts": 0, "completed": 0, "conversion_rate": 0}';
    return new;
  end if;
  new.workspace_id := old.workspace_id;
  new.stats := old.stats;
  if new.status = 'active' and (new.status, new.nodes, new.trigger_type, new.trigger_config)
    is distinct from (old.status, old.nodes, old.trigger_type, old.trigger_config) and coalesce(current_setting('app.quiet', true), '') <> 'true' then
    select gap into v_gap from app.heraldo_automation_gaps(new) order by step nulls first limit 1;
    if v_gap is not null then
      raise exception '%', v_gap || case when old.status = 'active' then ' Pause the automation to save it unfinished.' else '' end using errcode = 'PT409';
    end if;
  end if;
  return new;
end $$;

create or replace function app.heraldo_follow_tag(p_workspace_id uuid, p_from text, p_to text) returns void
language sql security definer set search_path = '' as $$
  update public.heraldo_automations a set trigger_config = next.config, nodes = next.nodes
  from (
    select id, trigger_config || (
        select coalesce(jsonb_object_agg(key, p_to), '{}') from jsonb_each_text(trigger_config) where key in ('tag', 'exit_tag') and trim(value) = p_from
      ) as config, (
        select coalesce(jsonb_agg(case when coalesce(asked ->> 'test', n ->> 'kind') in ('tag', 'add_tag', 'remove_tag') and trim(asked ->> 'value') = p_from
          then n || jsonb_build_object(case when n ? 'config' then 'config' else 'data' end, asked || jsonb_build_object('value', p_to)) else n end order by place), '[]')
        from jsonb_array_elements(nodes) with ordinality s (n, place), app.heraldo_asked(n) asked
      ) as nodes
    from public.heraldo_automations where workspace_id = p_workspace_id
  ) next
  where a.id = next.id and (a.trigger_config, a.nodes) is distinct from (next.config, next.nodes)
$$;

create or replace function public.heraldo_event_figures(p_workspace_id uuid)
returns table (key text, total int, last_at timestamptz, automations int) language sql stable set search_path = '' as $$
  select c.key, coalesce(e.total, 0), e.last_at, (
    select count(*)::int from public.heraldo_automations a
    where a.workspace_id = p_workspace_id and (c.key in (a.trigger_config ->> 'event', a.trigger_config ->> 'goal') or jsonb_path_exists(a.nodes,
      '$[*] ? (@.kind == "event" && @.config.value == $key || @.data.test == "event" && @.data.value == $key)', jsonb_build_object('key', c.key)))
  )
  from public.heraldo_custom_events c left join (
    select key, count(*)::int as total, max(occurred_at) as last_at from public.heraldo_events where workspace_id = p_workspace_id group by 1
  ) e on e.key = c.key
  where c.workspace_id = p_workspace_id
$$;

select app.offer('public.heraldo_event_figures(uuid)', 'authenticated');

create or replace function app.heraldo_readers_came() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  -- Some bought before they became readers.
  update public.heraldo_events e set subscriber_id = r.id from after r
  where e.workspace_id = r.workspace_id and e.email = lower(r.email) and e.subscriber_id is null;
  for v in select workspace_id, array_agg(id) as ids from after group by 1 loop
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.created}', v.ids);
    perform app.heraldo_start(v.workspace_id, 'subscriber', null, v.ids);
  end loop;
  for v in select workspace_id, tag, array_agg(id) as ids from after, unnest(tags) tag group by 1, 2 loop
    perform app.heraldo_start(v.workspace_id, 'tag', v.tag, v.ids);
  end loop;
  return null;
end $$;

create or replace function public.heraldo_add_reader(p_workspace_id uuid, p_reader jsonb, p_audience_id uuid default null) returns public.heraldo_subscribers
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant public.heraldo_subscribers := jsonb_populate_record(null::public.heraldo_subscribers, p_reader);
  v_reader public.heraldo_subscribers;
  v_audience public.heraldo_audiences;
begin
  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    if not found then raise exception 'There is no such audience.' using errcode = 'PT422'; end if;
  end if;
  select * into v_reader from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = lower(trim(v_new.email)) limit 1 for update;
  if found then
    update public.heraldo_subscribers set first_name = coalesce(v_new.first_name, first_name), last_name = coalesce(v_new.last_name, last_name),
      phone = coalesce(v_new.phone, phone), tags = tags || array(select t from unnest(v_new.tags) t where t <> all (tags)),
      custom_fields = custom_fields || coalesce(v_new.custom_fields, '{}')
    where id = v_reader.id returning * into v_reader;
  else
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source)
    values (p_workspace_id, lower(trim(v_new.email)), v_new.first_name, v_new.last_name, v_new.phone, coalesce(v_new.tags, '{}'), coalesce(v_new.custom_fields, '{}'), 'api')
    on conflict do nothing returning * into v_reader;
    -- Added by another call at the same moment.
    if v_reader.id is null then return public.heraldo_add_reader(p_workspace_id, p_reader, p_audience_id); end if;
  end if;
  if v_audience.id is not null then perform app.heraldo_join(v_audience, array[v_reader.id]); end if;
  return v_reader;
end $$;

select app.offer('public.heraldo_add_reader(uuid,jsonb,uuid)', 'service_role');

create or replace function public.heraldo_send_message(p_workspace_id uuid, p_template text, p_to text, p_fields jsonb, p_external_id text default null)
returns public.heraldo_transactional_messages language plpgsql security definer set search_path = '' as $$
declare
  v_template public.heraldo_transactional_templates;
  v_message public.heraldo_transactional_messages;
begin
  select * into v_message from public.heraldo_transactional_messages where workspace_id = p_workspace_id and external_id = p_external_id;
  if found then return v_message; end if;
  select * into v_template from public.heraldo_transactional_templates where workspace_id = p_workspace_id and slug = p_template;
  if not found then raise exception 'There is no template “%”.', p_template using errcode = 'PT422'; end if;
  -- These go to customers who wait for them; only how often one address gets any is bounded. Each order has its own.
  perform public.count_letter(p_to, null, p_workspace_id, concat_ws(' ', 'message', p_workspace_id, p_external_id), 10000);
  insert into public.heraldo_transactional_messages (id, workspace_id, template_id, template_slug, recipient_email, subject, external_id)
  values (gen_random_uuid(), p_workspace_id, v_template.id, v_template.slug, lower(trim(p_to)), v_template.subject, p_external_id)
  on conflict (workspace_id, external_id) do nothing returning * into v_message;
  if v_message.id is null then return public.heraldo_send_message(p_workspace_id, p_template, p_to, p_fields, p_external_id); end if;
  insert into app.heraldo_message_fields (message_id, fields) values (v_message.id, p_fields);
  perform app.heraldo_write_message(v_message, v_template);
  return v_message;
end $$;

select app.offer('public.heraldo_send_message(uuid,text,text,jsonb,text)', 'service_role');

create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  -- A tag by another name is no new one.
  perform set_config('app.quiet', 'true', true);
  if v_to is not null then perform app.heraldo_follow_tag(p_workspace_id, p_from, v_to); end if;
  update public.heraldo_subscribers set tags = case when v_to is null or v_to = any (tags) then array_remove(tags, p_from) else array_replace(tags, p_from, v_to) end
  where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');

create or replace function app.heraldo_see_form(p_id uuid, p_visitor text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if app.heraldo_count_visit('form ' || p_id, p_visitor) <= 10 then update public.heraldo_forms set views = views + 1 where id = p_id; end if;
end $$;

create or replace function public.heraldo_open_form(p_id uuid, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_form public.heraldo_forms;
begin
  select * into v_form from public.heraldo_forms where id = p_id and status = 'published';
  if not found then return null; end if;
  perform app.heraldo_see_form(p_id, p_visitor);
  return app.heraldo_form_for_visitors(v_form);
end $$;

select app.offer('public.heraldo_open_form(uuid,text)', 'service_role');

create or replace function public.heraldo_submit_form(p_id uuid, p_values jsonb, p_visitor text, p_page_code text default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.heraldo_forms;
  v_audience public.heraldo_audiences;
  v_email constant text := lower(trim(p_values ->> 'email'));
  v_reader public.heraldo_subscribers;
  v_missing text;
  v_has_left boolean;
  v_is_member boolean;
begin
  select * into v_form from public.heraldo_forms where id = p_id and status = 'published';
  if not found then return null; end if;
  if app.heraldo_count_visit('forms', p_visitor) > 20 or app.heraldo_count_visit('form ' || p_id || ' sent', 'anybody') > 3000 then
    raise exception 'Too many sign-ups from here. Please try again in an hour.' using errcode = 'PT429', detail = 'throttled';
  end if;
  if coalesce(v_email, '') !~ '^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;"]+$' or length(v_email) > 254 then
    raise exception 'Please enter your email address.' using errcode = 'PT422', detail = 'email';
  end if;
  -- The welcome greets by name. It would carry anybody's advertisement to any address.
  if concat_ws(' ', p_values ->> 'first_name', p_values ->> 'last_name') ~* '://|www\.' then
    raise exception 'Please enter your name without a web address.' using errcode = 'PT422';
  end if;
  select field ->> 'label' into v_missing from jsonb_array_elements(app.heraldo_form_for_visitors(v_form) -> 'fields') field
  where (field ->> 'is_required')::boolean and trim(coalesce(p_values ->> (field ->> 'name'), '')) = '' limit 1;
  if v_missing is not null then raise exception 'Please fill in “%”.', v_missing using errcode = 'PT422'; end if;
  select * into v_audience from public.heraldo_audiences where id = v_form.audience_id;

  select * into v_reader from public.heraldo_subscribers where workspace_id = v_form.workspace_id and lower(email) = v_email limit 1 for update;
  if not found then
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, source, custom_fields)
    select v_form.workspace_id, v_email, left(nullif(trim(p_values ->> 'first_name'), ''), 200), left(nullif(trim(p_values ->> 'last_name'), ''), 200),
      left(nullif(trim(p_values ->> 'phone'), ''), 50), case when p_page_code is null then 'form' else 'landing_page' end, (
        select coalesce(jsonb_object_agg(c.name, left(p_values ->> c.name, 1000)), '{}') from public.heraldo_custom_fields c
        where c.workspace_id = v_form.workspace_id and v_form.fields::jsonb ? c.name and trim(p_values ->> c.name) <> '')
    on conflict do nothing returning * into v_reader;
    if v_reader.id is null then
      select * into v_reader from public.heraldo_subscribers where workspace_id = v_form.workspace_id and lower(email) = v_email limit 1 for update;
    end if;
  end if;
  v_has_left := v_reader.unsubscribed_at is not null;
  v_is_member := exists (select from public.heraldo_audience_subscribers where audience_id = v_audience.id and subscriber_id = v_reader.id and confirmed_at is not null);

  if v_has_left or v_audience.double_optin and not v_is_member then
    insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at, form_id)
    values (v_audience.id, v_form.workspace_id, v_reader.id, null, p_id)
    on conflict (audience_id, subscriber_id) do update set confirmed_at = null, form_id = excluded.form_id;
    perform app.heraldo_ask_to_confirm(v_audience, v_email);
  elsif not v_is_member then
    insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at, form_id)
    values (v_audience.id, v_form.workspace_id, v_reader.id, now(), p_id)
    on conflict (audience_id, subscriber_id) do update set confirmed_at = now(), form_id = excluded.form_id;
  elsif not exists (select from public.heraldo_automation_contacts where subscriber_id = v_reader.id and entered_at > now() - interval '1 day') then
    -- Asked again for what the form promises.
    perform app.heraldo_start(v_form.workspace_id, 'form', p_id::text, array[v_reader.id]);
  end if;

  update public.heraldo_forms set submissions = submissions + 1 where id = p_id;
  update public.heraldo_landing_pages set conversions = conversions + 1 where code = p_page_code and workspace_id = v_form.workspace_id;
  perform app.heraldo_tell_readers(v_form.workspace_id, '{form.submitted}', array[v_reader.id], jsonb_build_object('form', jsonb_build_object('id', v_form.id, 'name', v_form.name)));
  perform app.heraldo_notify(v_form.workspace_id, 'new_subscriber', '%s came in by a form', v_form.name, null, 1);
  return jsonb_build_object('asks_to_confirm', v_audience.double_optin, 'thanks', v_form.texts ->> 'thanks');
end $$;

select app.offer('public.heraldo_submit_form(uuid,jsonb,text,text)', 'service_role');

create or replace function public.heraldo_open_page(p_code text, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_page public.heraldo_landing_pages;
  v_forms public.heraldo_forms[];
begin
  select * into v_page from public.heraldo_landing_pages where code = p_code and status = 'published';
  if not found then return null; end if;
  if app.heraldo_count_visit('page ' || v_page.id, p_visitor) <= 10 then update public.heraldo_landing_pages set views = views + 1 where id = v_page.id; end if;
  v_forms := array(
    select f from public.heraldo_forms f
    where f.workspace_id = v_page.workspace_id and f.status = 'published' and f.id::text in (select c ->> 'form_id' from jsonb_array_elements(v_page.contents) c));
  perform app.heraldo_see_form((f).id, p_visitor) from unnest(v_forms) f;
  return jsonb_build_object('name', v_page.name, 'code', v_page.code, 'sections', v_page.sections::jsonb, 'contents', v_page.contents,
    'forms', (select coalesce(jsonb_agg(app.heraldo_form_for_visitors(f)), '[]') from unnest(v_forms) f));
end $$;

select app.offer('public.heraldo_open_page(text,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
