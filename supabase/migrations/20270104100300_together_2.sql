-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tell_finance(p_company_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_companies;
  v_own jsonb;
  v_is_shown boolean;
begin
  select * into v from public.ledgra_companies where id = p_company_id;
  -- What a company begins with is no news.
  if v.id is null or v.created_at = now() then return; end if;
  perform app.tell_webhooks('fiscora', v.workspace_id, p_event, p_data || jsonb_build_object('company_id', v.id),
    jsonb_build_object('company_id', v.id));
  select jsonb_build_object(key, value) into v_own from public.ledgra_admin_settings where company_id = v.id and key = 'notifications';

  -- What people can be told of is shown to them until someone says otherwise.
  if app.setting_defaults() #> '{fiscora,notifications,events}' ? p_event and p_data ? 'text' then
    v_is_shown := app.setting('fiscora', v_own, 'notifications', 'channels', 'in_app', 'enabled')::boolean
      and app.setting('fiscora', v_own, 'notifications', 'events', p_event, 'in_app')::boolean;
    if v_is_shown or app.setting('fiscora', v_own, 'notifications', 'digest', 'enabled')::boolean then
      insert into public.ledgra_notices (company_id, area, event, text, place, is_shown)
      values (v.id, app.area_of_event(p_event), p_event, p_data ->> 'text', p_data ->> 'place', v_is_shown);
    end if;
  end if;
  if v_own #> '{notifications,events}' ? p_event
    or app.list(v.settings #> '{automation,rules}') @> jsonb_build_array(jsonb_build_object('event', p_event, 'enabled', true))
  then
    perform public.schedule_work('fiscora-notice',
      jsonb_build_object('company_id', v.id, 'event', p_event, 'text', p_data ->> 'text', 'id', p_data ->> 'id', 'at', clock_timestamp()),
      now(), gen_random_uuid()::text);
  end if;
end $$;
set check_function_bodies = on;
-- End of the functions.
