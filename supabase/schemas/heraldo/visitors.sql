-- A form as its visitors see it. Null while it isn't open to them.
create or replace function app.heraldo_form_for_visitors(p_form public.heraldo_forms) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_form.id, 'type', p_form.type, 'texts', p_form.texts,
    'company', coalesce(nullif((select company_name from public.heraldo_settings where workspace_id = p_form.workspace_id), ''), w.name),
    'fields', (
      select coalesce(jsonb_agg(jsonb_build_object('name', f.name, 'label', c.label, 'type', c.field_type, 'options', c.options, 'is_required', f.name = 'email' or coalesce(c.is_required, false)) order by place), '[]')
      from jsonb_array_elements_text(p_form.fields::jsonb) with ordinality f (name, place)
        left join public.heraldo_custom_fields c on c.workspace_id = p_form.workspace_id and c.name = f.name
      where c.id is not null or f.name in ('email', 'first_name', 'last_name', 'phone')))
  from public.workspaces w where w.id = p_form.workspace_id and p_form.status = 'published'
$$;

-- Counts a form that somebody sees, as often as people of one network can fill it in. A program that asks again and again
-- is no crowd.
create or replace function app.heraldo_see_form(p_id uuid, p_visitor text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if app.let_visitor('form ' || p_id, p_visitor) then update public.heraldo_forms set views = views + 1 where id = p_id; end if;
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

-- Takes what a visitor typed into a form. What happens is the same to see whether we know their address or not.
-- A stranger can type anybody's address: what we know of its owner stays as it is, and whoever left is asked by mail.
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
  if not app.let_visitor('sign-ups', p_visitor) or not app.let_visitor('form ' || p_id || ' sent', 'anybody', 3000) then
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

-- Writes to somebody who wants to join, so that only the owner of an address can. Not more than a few times an hour.
create or replace function app.heraldo_ask_to_confirm(p_audience public.heraldo_audiences, p_email text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.heraldo_suppressions where workspace_id = p_audience.workspace_id and source <> 'reader' and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', p_email), ('domain', split_part(p_email, '@', 2)))) then return; end if;
  perform public.count_letter(p_email, null, p_audience.workspace_id, 'audience ' || p_audience.id, 10000);
  insert into public.mail_letters (mailing_id, email, fields) values (app.heraldo_confirm_mailing(p_audience, false), p_email, jsonb_build_object('audience', p_audience.name));
  perform public.wake_mail();
exception when sqlstate 'PT429' then
  -- They have been asked several times already, which nobody else learns here.
  null;
end $$;

-- ---------------------------------------------------------------- landing pages

create or replace function public.heraldo_open_page(p_code text, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_page public.heraldo_landing_pages;
  v_forms public.heraldo_forms[];
begin
  select * into v_page from public.heraldo_landing_pages where code = p_code and status = 'published';
  if not found then return null; end if;
  if app.let_visitor('page ' || v_page.id, p_visitor) then update public.heraldo_landing_pages set views = views + 1 where id = v_page.id; end if;
  v_forms := array(
    select f from public.heraldo_forms f
    where f.workspace_id = v_page.workspace_id and f.status = 'published' and f.id::text in (select c ->> 'form_id' from jsonb_array_elements(v_page.contents) c));
  perform app.heraldo_see_form((f).id, p_visitor) from unnest(v_forms) f;
  return jsonb_build_object('name', v_page.name, 'code', v_page.code, 'sections', v_page.sections::jsonb, 'contents', v_page.contents,
    'forms', (select coalesce(jsonb_agg(app.heraldo_form_for_visitors(f)), '[]') from unnest(v_forms) f));
end $$;
select app.offer('public.heraldo_open_page(text,text)', 'service_role');

create or replace function public.heraldo_introduce(p_code text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', name, 'company', app.company_name(workspace_id)) from public.heraldo_landing_pages
  where code = p_code and status = 'published'
$$;
select app.offer('public.heraldo_introduce(text)', 'service_role');

-- ---------------------------------------------------------------- short links

-- Where a short link leads, counting whoever follows it.
create or replace function public.heraldo_follow_link(p_code text, p_visitor text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.heraldo_utm_links;
  v_is_new boolean;
begin
  select * into v_link from public.heraldo_utm_links where short_code = p_code and is_active;
  if not found then return null; end if;
  v_is_new := not exists (select from app.visits where about = 'link ' || v_link.id and visitor = p_visitor);
  if app.let_visitor('link ' || v_link.id, p_visitor) then
    update public.heraldo_utm_links set click_count = click_count + 1, unique_clicks = unique_clicks + v_is_new::int, last_clicked_at = now() where id = v_link.id;
  end if;
  return v_link.full_url;
end $$;
select app.offer('public.heraldo_follow_link(text,text)', 'service_role');
