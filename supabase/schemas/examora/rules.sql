-- What a team's rules do when something happens to an invitation. They tell, mark and write; none of them turns anybody down.
create or replace function app.examora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  i public.examora_invitations;
  v_known jsonb;
begin
  select id, workspace_id, assessment_id, candidate_id, called, status, score, passed, created_by
  into i.id, i.workspace_id, i.assessment_id, i.candidate_id, i.called, i.status, i.score, i.passed, i.created_by
  from public.examora_invitations where id = p_record_id;
  perform app.require_exam(i.workspace_id);
  v_known := to_jsonb(i) || p_details || jsonb_build_object('candidate', (select name from public.examora_candidates where id = i.candidate_id),
    'assessment', (select title from public.examora_assessments where id = i.assessment_id));
  case p_action
    when 'tell_team' then
      perform app.notify(i, 'rule', app.exam_people(i.workspace_id, i.candidate_id) || i.created_by,
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'tag_candidate' then perform public.change_tags('examora_candidates', array[i.candidate_id], p_settings ->> 'tag');
    when 'write_letter' then
      perform public.examora_write(i.workspace_id, array[i.candidate_id], p_settings ->> 'letter', l ->> 'subject', l ->> 'body')
      from app.examora_letter(i.workspace_id, p_settings ->> 'letter') l;
    when 'invite' then
      perform public.examora_invite(app.as_id(p_settings ->> 'assessment'), array[i.candidate_id], app.examora_until(i.workspace_id, 14), l ->> 'subject', l ->> 'body')
      from app.examora_letter(i.workspace_id, 'assessment_invite') l;
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;
