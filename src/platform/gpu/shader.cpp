/*
 * Turns the text of a vertex and a fragment shader into a linked program. A step runs only if the
 * one before it succeeded, so `problem` holds the message of the first failure and stays untouched
 * on success.
 */
#include "platform/gpu/shader.h"

#include <epoxy/gl.h>

static GLuint compile(GLenum kind, const std::string& text, std::string& problem)
{
    const GLuint shader = glCreateShader(kind);
    const char* const lines = text.c_str();
    glShaderSource(shader, 1, &lines, nullptr);
    glCompileShader(shader);
    GLint sound = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &sound);
    if (sound)
        return shader;
    char log[1000] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    problem = log;
    glDeleteShader(shader);
    return 0;
}

std::uint32_t GPU_link(const std::string& vertices, const std::string& pixels, std::string& problem)
{
    const GLuint vertexShader = compile(GL_VERTEX_SHADER, vertices, problem);
    const GLuint pixelShader = vertexShader ? compile(GL_FRAGMENT_SHADER, pixels, problem) : 0;
    GLuint program = 0;
    if (pixelShader)
    {
        program = glCreateProgram();
        glAttachShader(program, vertexShader);
        glAttachShader(program, pixelShader);
        glLinkProgram(program);
        GLint sound = 0;
        glGetProgramiv(program, GL_LINK_STATUS, &sound);
        if (!sound)
        {
            char log[1000] = "";
            glGetProgramInfoLog(program, sizeof log, nullptr, log);
            problem = log;
            glDeleteProgram(program);
            program = 0;
        }
    }
    // Once linking is over, the shaders can go: OpenGL keeps an attached shader until its program
    // is deleted, and ignores the name 0, which stands here after a failed compilation.
    glDeleteShader(vertexShader);
    glDeleteShader(pixelShader);
    return program;
}
