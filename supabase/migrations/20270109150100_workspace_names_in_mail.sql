-- Invitations are counted where they are mailed: a company without a mail server invites as many as it likes.
drop trigger count_letter on public.workspace_invitations;
drop trigger count_letter on public.sharewick_investor_invitations;

-- Marketing kept the workspace's name as if somebody had typed it: it would never follow a new one.
update public.heraldo_settings s set company_name = '' from public.workspaces w where w.id = s.workspace_id and s.company_name = w.name;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.count_invitation();

create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_writer text;
  v_per_day int;
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  select writer, per_day into v_writer, v_per_day from app.reach_of(p_workspace_id);
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (case when v_is_member then p_workspace_id::text else v_writer end || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason
        using errcode = 'PT429', detail = case when v.key like 'by %' then 'sender_busy' else 'throttled' end;
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > coalesce(p_per_day, v_per_day) then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function app.invite_guest(p_workspace_id uuid, p_email text, p_app text, p_company_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_email constant text := lower(trim(p_email));
begin
  if app.guest_with(p_workspace_id, v_email) is not null then
    return app.invitation_letter(p_workspace_id, null);
  end if;
  return app.write_invitation(p_workspace_id, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = p_workspace_id and email = v_email and accepted_at is null and expires_at > now()), 'guest'), p_app, p_company_id);
end $$;

create or replace function public.ledgra_usual_terms(p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object('currency', c.base_currency, 'address', c.address, 'tax_rate', (
    select rate from public.ledgra_tax_rates where company_id = c.id and is_default and is_active order by position, id limit 1)))
  from public.ledgra_companies c
  where c.workspace_id = p_workspace_id and c.settings -> 'demo' is null and p_workspace_id = any (app.my_workspaces('viewer'))
  order by c.created_at, c.id limit 1
$$;

select app.offer('public.ledgra_usual_terms(uuid)', 'authenticated');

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
        where workspace_id = p_automation.workspace_id and app.heraldo_company(workspace_id) is not null and trim(company_address) <> '')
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
      when type = 'delay' then case when coalesce(asked ->> 'delay_value', '') !~ '^0*[1-9]\d{0,3}$'
        or coalesce(nullif(asked ->> 'delay_unit', ''), 'days') not in ('minutes', 'hours', 'days', 'weeks') then 'Say how long to wait.' end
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

create or replace function app.heraldo_sender_digest(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((select md5(jsonb_build_array(sender_name, sender_email, reply_to, app.heraldo_company(p_workspace_id), company_address)::text)
    from public.heraldo_settings where workspace_id = p_workspace_id), '')
    || coalesce((select md5(jsonb_build_array(from_name, from_email, reply_to_email)::text)
      from public.heraldo_sender_identities where workspace_id = p_workspace_id and is_default), '')
$$;

create or replace function app.heraldo_gap(p_campaign public.heraldo_campaigns) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_review public.heraldo_approvals;
begin
  select * into v_review from public.heraldo_approvals where campaign_id = p_campaign.id order by requested_at desc limit 1;
  return case
    when p_campaign.channel <> 'email' then 'Only email campaigns can be sent.'
    when p_campaign.is_automatic then 'An automation sends this email.'
    when p_campaign.status not in ('draft', 'scheduled', 'sending', 'cancelled') then 'This campaign went out already.'
    when trim(coalesce(p_campaign.subject, '')) = '' then 'Write a subject line first.'
    when jsonb_array_length(app.list(p_campaign.content -> 'blocks')) = 0 then 'Write something first: the email is empty.'
    when not exists (select from public.heraldo_settings where workspace_id = p_campaign.workspace_id
      and app.heraldo_company(workspace_id) is not null and trim(company_address) <> '')
      then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    -- Taking the request back doesn't undo that somebody else has to agree.
    when v_review.status <> 'approved' or v_review.id is null and p_campaign.needs_approval then 'A review was asked for, and nobody has approved it yet.'
    when v_review.approved_digest <> app.heraldo_reviewed_digest(p_campaign) then 'This changed after it was approved. Ask for another review.'
    else coalesce(app.heraldo_test_gap(p_campaign),
      (select app.filter_gap('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id))
  end;
end $$;

create or replace function app.heraldo_company(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(nullif(trim(s.company_name), ''), case when w.is_named or w.name not like '% Workspace' then w.name end)
  from public.workspaces w left join public.heraldo_settings s on s.workspace_id = w.id where w.id = p_workspace_id
$$;

create or replace function public.heraldo_company(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$ select app.heraldo_company(p_workspace_id) $$;

select app.offer('public.heraldo_company(uuid)', 'service_role');

create or replace function public.heraldo_sender(p_workspace_id uuid) returns table (from_name text, from_email text, reply_to text)
language sql stable security definer set search_path = '' as $$
  select coalesce(u.from_name, nullif(s.sender_name, ''), app.heraldo_company(p_workspace_id)), lower(coalesce(u.from_email, nullif(trim(s.sender_email), ''))),
    nullif(case when u.id is null then s.reply_to else u.reply_to_email end, '')
  from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_workspace_id
  left join public.heraldo_sender_identities u on u.workspace_id = p_workspace_id and u.is_default
$$;

select app.offer('public.heraldo_sender(uuid)', 'service_role');

create or replace function app.heraldo_fields(p_reader public.heraldo_subscribers, p_rules jsonb) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  -- "company" is who writes, unless the workspace keeps its readers' companies under that name.
  v_fields jsonb := coalesce((
      select jsonb_build_object('company', app.heraldo_company(workspace_id)) from public.heraldo_settings s where workspace_id = p_reader.workspace_id
        and not exists (select from public.heraldo_custom_fields where workspace_id = s.workspace_id and name = 'company')
    ), '{}') || p_reader.custom_fields || jsonb_strip_nulls(jsonb_build_object('email', p_reader.email,
    'first_name', p_reader.first_name, 'last_name', p_reader.last_name, 'phone', p_reader.phone));
  v_rule public.heraldo_dynamic_content_rules;
  v_holds boolean;
begin
  for v_rule in select * from jsonb_populate_recordset(null::public.heraldo_dynamic_content_rules, p_rules) loop
    execute format('select %s from (select ($1).*) r', app.condition_sql('public.heraldo_subscribers', jsonb_build_object(
      'field', v_rule.condition_field, 'operator', v_rule.condition_operator, 'value', v_rule.condition_value)))
      into v_holds using p_reader;
    v_fields := v_fields || jsonb_build_object('rule ' || v_rule.id,
      case when v_holds and v_rule.is_active then v_rule.match_content ->> 'text' else v_rule.default_content ->> 'text' end);
  end loop;
  return v_fields;
end $$;

create or replace function app.heraldo_confirm_mailing(p_audience public.heraldo_audiences, p_has_more boolean) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_mailing uuid;
begin
  insert into app.heraldo_confirmations (audience_id) values (p_audience.id)
  on conflict (audience_id) do update set audience_id = excluded.audience_id returning mailing_id into v_mailing;
  insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
  select v_mailing, p_audience.workspace_id, 'heraldo-confirm', true, p_has_more, w.from_name, w.from_email,
    'Please confirm your subscription',
    '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
    nullif(concat_ws(E'\n', app.heraldo_company(p_audience.workspace_id), nullif(s.company_address, '')), '')
  from public.heraldo_sender(p_audience.workspace_id) w left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
  on conflict (id) do update set has_more = mailings.has_more or p_has_more, status = 'active',
    from_name = excluded.from_name, from_email = excluded.from_email, footer = excluded.footer;
  return v_mailing;
end $$;
set check_function_bodies = on;
-- End of the functions.
